/*
 * Shows what to paste into other AI clients to connect them, one client at a time. The clients
 * come from the same query as the Claude section, so both share one reading. A client with a
 * command gets that command first and its configuration folded away as the manual way; without
 * one, the configuration is shown directly.
 */
import { useState } from "react";
import type { AiClientLink } from "../../../../shared/ai-clients.ts";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { SegmentedChoice } from "../../../base/widgets/segmented-choice.tsx";
import { useCopied } from "../../../base/widgets/use-copied.ts";
import { SettingsSection } from "../../section.tsx";
import { ByHand, Snippet } from "./snippet.tsx";
import { useClaudeLink } from "./use-claude-link.ts";

function snippetLead({ id, command, file }: AiClientLink): Phrase {
  // Must come first: the texts below speak of a mcpServers section, and Codex gets other wording
  // even when it has a command.
  if (id === "codex")
    return "Tambahkan baris berikut ke berkas konfigurasi {name}. Path di dalamnya sudah sesuai komputer ini.";
  if (command)
    return "Gabungkan isi berikut ke bagian mcpServers di berkas konfigurasi {name}. Path di dalamnya sudah sesuai komputer ini.";
  // With neither command nor file path, the lead sends the user to that AI's own documentation.
  return file
    ? "Gabungkan isi berikut ke bagian mcpServers di berkas ini, lalu buka ulang {name}. Buat berkasnya kalau belum ada."
    : "Untuk AI lain yang mendukung MCP: gabungkan isi berikut ke bagian mcpServers di berkas konfigurasinya. Letak berkasnya ada di dokumentasi AI tersebut.";
}

/** These clients' files are their users': the program only shows what goes into them. */
export function OtherAiSection() {
  const clients = useClaudeLink().data?.others ?? [];
  // An id rather than the client itself, so each new reading supplies fresh texts for the same
  // choice.
  const [chosen, setChosen] = useState("codex");
  const clipboard = useCopied();
  const client = clients.find(({ id }) => id === chosen);
  // Covers the time before the first reading, when the list is empty.
  if (!client) return null;
  const { name, command, file } = client;
  // Built once and placed in one of two spots below, depending on whether there is a command.
  const snippet = (
    <Snippet
      lead={t(snippetLead(client), { name })}
      text={client.snippet}
      label={t("Salin isi")}
      file={file}
      clipboard={clipboard}
    />
  );
  return (
    <SettingsSection title={t("Hubungkan ke AI lain")}>
      <p>
        {t(
          "AI lain yang mendukung MCP memakai tool, data, dan batas risiko yang sama dengan Claude. Aplikasi harus terbuka saat AI dipakai.",
        )}
      </p>
      <SegmentedChoice
        label={t("Pilih AI")}
        value={chosen}
        options={clients.map((one) => ({ value: one.id, label: one.name || t("Lainnya") }))}
        onChange={setChosen}
      />
      {command && (
        <Snippet
          lead={t("Tempel satu baris ini di Terminal, lalu buka ulang {name}:", { name })}
          text={command}
          label={t("Salin perintah")}
          clipboard={clipboard}
        />
      )}
      {command ? <ByHand>{snippet}</ByHand> : snippet}
      <p className="settings-hint">
        {t("Codex dan Gemini juga bisa langsung dipakai dari panel Terminal AI tanpa langkah ini.")}
      </p>
    </SettingsSection>
  );
}
