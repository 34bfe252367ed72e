/*
 * Shows a button for each stored workspace, with another beside it to delete it, and a last button
 * that unfolds a form for saving the current arrangement under a name. Opening one tells the
 * parent first, through onOpened, and then applies the workspace. The list and the form read the
 * same stored workspaces, so the form's label and its warning follow a deletion made while it is
 * open.
 */
import { type FormEvent, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { useBorrowedFocus } from "../../base/widgets/focus.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { useLayer } from "../../base/widgets/layers.ts";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { hasWorkspace, MAX_WORKSPACES, roomForWorkspace } from "./arrangement.ts";
import { LayoutIcon } from "./layout-icon.tsx";
import { deleteWorkspace, openWorkspace, saveWorkspace, useWorkspaces } from "./multi-chart.ts";

const NAME_LENGTH = 24;

/** The account's saved arrangements, and the way to save this one. */
export function Workspaces({ onOpened }: { onOpened(): void }) {
  // Closing the form unmounts it, so a name typed but not saved is gone when it opens again.
  const [naming, setNaming] = useState(false);
  return (
    <>
      {useWorkspaces().map((workspace) => (
        <span key={workspace.name} className="layout-workspace">
          <Button
            kind="quiet"
            small
            title={t("Buka workspace ini: {n} chart", { n: workspace.slots.length })}
            onClick={() => {
              onOpened();
              openWorkspace(workspace);
            }}
          >
            <LayoutIcon lay={workspace.lay} width={15} height={11} />
            {workspace.name}
          </Button>
          <IconButton
            small
            label={t("Hapus workspace {name}", { name: workspace.name })}
            onClick={() => deleteWorkspace(workspace.name)}
          >
            <Icon name="t-no" size={12} />
          </IconButton>
        </span>
      ))}
      <Button
        kind="quiet"
        small
        title={t("Simpan susunan, simbol, timeframe, dan sinkron yang sekarang dengan sebuah nama")}
        aria-expanded={naming}
        onClick={() => setNaming(!naming)}
      >
        {t("+ Simpan susunan ini")}
      </Button>
      {naming && <NameForm onClose={() => setNaming(false)} />}
    </>
  );
}

function NameForm({ onClose }: { onClose(): void }) {
  const form = useRef<HTMLFormElement>(null);
  useLayer("beside", form, onClose);
  useBorrowedFocus(form, "input");
  const workspaces = useWorkspaces();
  const [typed, setTyped] = useState("");
  // The trimmed name is used for the checks and for saving alike: " Scalp " counts as "Scalp", and
  // spaces alone count as no name.
  const name = typed.trim();
  // The name is passed along with the list because a name already in it is overwritten, which the
  // button then says, instead of adding one more.
  const full = !roomForWorkspace(workspaces, name);

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The form closes only when saveWorkspace reports success; otherwise it stays open with the
    // typed name still in it.
    if (name && saveWorkspace(name)) onClose();
  };
  return (
    <form ref={form} onSubmit={submit}>
      <LimitedInput
        aria-label={t("Nama workspace")}
        placeholder={t("Nama workspace")}
        most={NAME_LENGTH}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button type="submit" kind="main" disabled={!name || full}>
        {hasWorkspace(workspaces, name) ? t("TIMPA") : t("SIMPAN")}
      </Button>
      {full && (
        <p role="alert" className="warn">
          {t("Paling banyak {n} workspace. Hapus satu dulu.", { n: MAX_WORKSPACES })}
        </p>
      )}
    </form>
  );
}
