import { type FormEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { useAsShown } from "../../../account/hidden-numbers.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import type { ToolArgs } from "../../../base/data/tools.ts";
import { useAccountKey } from "../../../base/state/account-key.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { Restored } from "../../../base/widgets/restored.tsx";
import { SINGLE_PRESS } from "../../../base/widgets/single-press.ts";
import { useArmed } from "../../../base/widgets/use-armed.ts";
import { useAttempt } from "./attempt.ts";

type Item = ToolArgs<"delete_context_item">;

interface DeleteButtonProps extends Item {
  question?: string;
}

export function DeleteButton({ what, id, question }: DeleteButtonProps) {
  const attempt = useAttempt();
  const remove = () => void attempt(callTool("delete_context_item", { what, id }));
  return <AskingButton label={t("Hapus")} question={question} onYes={remove} />;
}

interface AskingButtonProps {
  label: string;
  question?: string;
  onYes(): void;
}

/** Asks once before it deletes. The question goes when the button loses the focus, so it never stands on two items. */
export function AskingButton({ label, question = t("Yakin hapus?"), onYes }: AskingButtonProps) {
  const [armed, setArmed] = useState(false);
  const press = () => {
    setArmed(!armed);
    if (armed) onYes();
  };
  return (
    <Button
      // The question is a button of its own: so the second press of an unsteady hand is known, and doesn't answer it.
      key={armed ? "question" : "delete"}
      autoFocus={armed}
      data-autofocus={armed || undefined}
      small
      kind={armed ? "danger" : "quiet"}
      onClick={press}
      onBlur={() => setArmed(false)}
      {...SINGLE_PRESS}
    >
      {/* Both texts take the same width: else the row may wrap, and the next row's buttons move under a press. */}
      <span data-words={question}>{armed ? question : label}</span>
    </Button>
  );
}

/** Stands in the place of the button that approves what an AI has written, once it has written that anew. */
export function ReadAgain({ onRead }: { onRead(): void }) {
  // It may come under the hand that is about to approve what stood there before.
  const armed = useArmed("by itself");
  return (
    <>
      <span className="warn">{t("AI mengubah isi ini selagi layar ini terbuka. Baca dulu.")}</span>
      <Button small disabled={!armed} onClick={onRead} {...SINGLE_PRESS}>
        {t("Sudah saya baca")}
      </Button>
    </>
  );
}

/** Of the items of one kind, one at a time is open. */
export interface Opening {
  open: boolean;
  onOpen(open: boolean): void;
}

export function useOneOpen(): (id: number) => Opening {
  const [openId, setOpenId] = useState<number>();
  return (id) => ({
    open: id === openId,
    // When a save ends late, an item that was opened since stays open.
    onOpen: (open) => setOpenId((held) => (open ? id : held === id ? undefined : held)),
  });
}

export interface Editing extends Opening {
  /** It isn't in the list any more, and only its form is left. */
  hasLeft: boolean;
}

/**
 * The items of a list whose forms `opening` opens. The open one stays where it is when it leaves the list: an AI may delete
 * it while its user types.
 */
export function useEditable<One extends { id: number }>(
  list: readonly One[] | undefined,
  opening: (id: number) => Opening,
): (Editing & { one: One })[] | undefined {
  const account = useAccountKey();
  const last = useRef<{ one: One; place: number; account: string | undefined }>(undefined);
  if (!list) return undefined;
  const place = list.findIndex(({ id }) => opening(id).open);
  if (place >= 0) last.current = { one: list[place], place, account };
  const items = list.map((one) => ({ one, hasLeft: false, ...opening(one.id) }));
  const held = last.current;
  if (place >= 0 || !held || held.account !== account || !opening(held.one.id).open) return items;
  return items.toSpliced(held.place, 0, { one: held.one, hasLeft: true, ...opening(held.one.id) });
}

interface EditableItemProps extends Item, Editing {
  /** Stands in the item's place while it is open. */
  form: ReactNode;
  /** A button before the others. */
  first?: ReactNode;
  children: ReactNode;
}

export function EditableItem({ what, id, open, onOpen, hasLeft, form, first, children }: EditableItemProps) {
  const item = useRef<HTMLLIElement>(null);
  useEffect(() => {
    if (!open) return;
    const element = item.current;
    element?.querySelector<HTMLElement>("input, textarea")?.focus();
    return () => {
      // The focus went with the form: the keyboard goes on from the button that opened it.
      if (document.activeElement === document.body) element?.querySelector("button")?.focus({ preventScroll: true });
    };
  }, [open]);
  return (
    <li ref={item} className="context-item">
      {open ? (
        <>
          {form}
          {hasLeft && (
            <p className="warn" role="status">
              {t("Ini sudah tidak ada di daftar, mungkin dihapus AI. Tekan Simpan kalau masih Anda perlukan.")}
            </p>
          )}
        </>
      ) : (
        <div className="context-line">
          <div className="context-text copyable">{children}</div>
          {first}
          <Button small kind="quiet" onClick={() => onOpen(true)}>
            {t("Ubah")}
          </Button>
          <DeleteButton what={what} id={id} />
        </div>
      )}
    </li>
  );
}

interface EditFormProps {
  /** Answers nothing when it failed: the form then stays, with what was typed. */
  save(): Promise<object | undefined>;
  onClose(): void;
  /** What is typed, which outlasts the form until it is saved or given up. */
  edits: { restored: boolean; reset(): void; forget(): void };
  /** How often it has taken up what others had changed meanwhile: its user has to read that before they save it. */
  overtaken?: number;
  children: ReactNode;
}

function SaveButton({ atOnce }: { atOnce: boolean }) {
  const armed = useArmed("by itself", atOnce);
  return (
    <Button small kind="main" type="submit" disabled={!armed}>
      {t("Simpan")}
    </Button>
  );
}

export function EditForm({ save, onClose, edits, overtaken = 0, children }: EditFormProps) {
  const end = () => {
    edits.forget();
    onClose();
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (await save()) end();
  };
  return (
    <form className="settings-block" onSubmit={(event) => void submit(event)}>
      {children}
      <div className="settings-actions">
        <SaveButton key={overtaken} atOnce={overtaken === 0} />
        <Button small onClick={end}>
          {t("Batal")}
        </Button>
        <Restored of={edits} small />
      </div>
    </form>
  );
}

/** A text or a list under its name; nothing when it is empty. */
export function Passage({ name, content }: { name: string; content: string | readonly string[] | null }) {
  const asShown = useAsShown();
  if (!content?.length) return null;
  return (
    <div className="context-passage">
      <h5>{name}</h5>
      {typeof content === "string" ? (
        <p>{asShown(content)}</p>
      ) : (
        <ul>
          {content.map((line, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and never move
            <li key={place}>{asShown(line)}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
