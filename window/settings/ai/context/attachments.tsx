/*
 * Lists a strategy's files and opens the text of one at a time. The content is fetched only when
 * asked for, and the single answer in state decides which row is open. Failures are reported
 * through `useAttempt`, so this has to be rendered inside its provider.
 */
import { useState } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import type { ToolAnswer } from "../../../base/data/tools.ts";
import { formatNumber } from "../../../base/format.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { useAttempt } from "./attempt.ts";
import { factsLine } from "./facts.ts";
import { DeleteButton } from "./parts.tsx";
import type { Strategy } from "./records.ts";

/**
 * Sent as the tool's limit. When the answer says that there is more, a line under the text tells
 * so.
 */
const SHOWN_CHARS = 20_000;

/** The files that are kept with a strategy; the beginning of one at a time can be read. */
export function Attachments({ files }: { files: Strategy["attachments"] }) {
  const attempt = useAttempt();
  const [shown, setShown] = useState<ToolAnswer<"get_strategy_attachment">>();
  // Stays below the hooks, which React needs to run in the same order on every render.
  if (files.length === 0) return null;
  // A failed attempt resolves to undefined, so it also closes the file that was open before.
  const read = (id: number) =>
    void attempt(callTool("get_strategy_attachment", { id, max_chars: SHOWN_CHARS })).then(setShown);
  return (
    <div className="context-passage">
      <h5>{t("Lampiran")}</h5>
      {files.map(({ id, name, kind, bytes, version }) => {
        const open = shown?.id === id;
        const size = t("{n} karakter", { n: formatNumber(bytes, 0) });
        return (
          <div key={id} className="context-file">
            <div className="context-line">
              <p>
                {name} <span className="context-facts">{factsLine(kind, size, t("versi {n}", { n: version }))}</span>
              </p>
              <Button small kind="quiet" aria-expanded={open} onClick={() => (open ? setShown(undefined) : read(id))}>
                {open ? t("Tutup") : t("Lihat")}
              </Button>
              <DeleteButton what="attachment" id={id} />
            </div>
            {open && (
              <pre className="settings-code copyable">
                {shown.content}
                {shown.more && `\n… ${t("(dipotong; sisanya bisa dibaca AI)")}`}
              </pre>
            )}
          </div>
        );
      })}
    </div>
  );
}
