import type { ReactNode } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { Button } from "../../../base/widgets/button.tsx";
import type { useCopied } from "../../../base/widgets/use-copied.ts";
import "./snippet.css";

interface SnippetProps {
  /** What to do with it. */
  lead: string;
  text: string;
  /** Of the button that copies it. */
  label: string;
  /** Where it belongs. */
  file?: string | null;
  /** The section's: only one of its buttons says that it has copied. */
  clipboard: ReturnType<typeof useCopied>;
}

/** A command or a piece of configuration, for the user to take to another program. */
export function Snippet({ lead, text, label, file, clipboard }: SnippetProps) {
  return (
    <div className="settings-block">
      <p className="muted">{lead}</p>
      <pre className="settings-code copyable">{text}</pre>
      <div className="settings-actions">
        <Button small onClick={() => clipboard.copy(text)}>
          {clipboard.copied === text ? t("Tersalin") : label}
        </Button>
        {file && <span className="settings-hint settings-path copyable">{file}</span>}
      </div>
    </div>
  );
}

export function ByHand({ children }: { children: ReactNode }) {
  return (
    <details className="client-by-hand">
      <summary>{t("Cara manual")}</summary>
      {children}
    </details>
  );
}
