/*
 * Lists the accounts as cards and, below them, lets the user change how many may be connected at
 * once. Accounts and live status come from the app context, the stored limit from the settings
 * hook. The form therefore deals with two limits: the saved one, which it edits, and the one in
 * `status`, which it only reports as current. A typed limit stays local until the form is
 * submitted.
 */
import { type FormEvent, useEffect, useId, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_ACCOUNTS } from "../../shared/settings.ts";
import { useApp } from "../base/app-context.ts";
import { typedNumber } from "../base/numbers.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { AccountCard } from "./account-card.tsx";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function AccountsSection() {
  const { accounts, active } = useApp();
  const online = accounts.filter((account) => account.online).length;
  return (
    <SettingsSection title={t("Akun MT5")} tag={t("{online} dari {total} online", { online, total: accounts.length })}>
      <p>
        {t(
          "Akun muncul di sini setelah EA-nya terhubung. Nama dan warna hanya mengubah cara akun ditampilkan di aplikasi.",
        )}
      </p>
      {accounts.length === 0 && (
        <p className="muted">{t("Belum ada akun. Pasang EA ZUV di MetaTrader 5 untuk menambah akun pertama.")}</p>
      )}
      {accounts.map((account) => {
        // Without an active account the right side is undefined, so no card counts as active. A
        // single account still gets `open`, active or not.
        const isActive = account.key === active?.key;
        return (
          <AccountCard key={account.key} a={account} isActive={isActive} open={isActive || accounts.length === 1} />
        );
      })}
      <MaxAccounts />
    </SettingsSection>
  );
}

function MaxAccounts() {
  const { status } = useApp();
  const { view, save } = useSettings();
  const hint = useId();
  const saved = view?.maxAccounts;
  const [text, setText] = useState("");
  // Fills the box once the saved limit is known and again when it changes. It depends on `saved`
  // alone: a render with the same limit leaves half-typed text in place.
  useEffect(() => setText(saved === undefined ? "" : String(saved)), [saved]);
  // Text that yields no number counts as 0, which the lower bound of 1 rejects; a fraction fails
  // the integer check.
  const maxAccounts = typedNumber(text) ?? 0;
  const valid = Number.isInteger(maxAccounts) && maxAccounts >= 1 && maxAccounts <= MAX_ACCOUNTS;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (valid) void save({ maxAccounts });
  };
  // Held against the limit in `status`, not the typed one: 5 online under a limit of 3 brings up
  // the note below, 3 online does not.
  const online = status?.bridge.online ?? 0;
  const now = status ? t("; sekarang {n}", { n: status.maxAccounts }) : "";
  return (
    <div className="settings-block">
      <form className="settings-line" onSubmit={submit}>
        <Field label={t("Akun yang boleh terhubung sekaligus")}>
          {(control) => (
            <input
              {...control}
              aria-describedby={hint}
              aria-invalid={saved !== undefined && !valid}
              inputMode="numeric"
              autoComplete="off"
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          )}
        </Field>
        <Button type="submit" disabled={saved === undefined || !valid || maxAccounts === saved}>
          {t("Simpan")}
        </Button>
      </form>
      <p
        id={hint}
        className="settings-hint"
      >{`${t("1 sampai 10. Bila sudah penuh, terminal MT5 berikutnya ditolak")}${now}.`}</p>
      {status && online > status.maxAccounts && (
        <p className="settings-hint" role="status">
          {t(
            "{n} akun sedang terhubung, lebih dari batas ini. Semuanya tetap terhubung, dan tersambung lagi bila terputus: batas ini menahan akun lain. Setelah ZUV dibuka ulang, akun dengan posisi terbuka atau order dari ZUV tetap bisa tersambung; yang lain hanya selama ada slot.",
            { n: online },
          )}
        </p>
      )}
    </div>
  );
}
