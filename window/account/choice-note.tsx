import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { accountAsked, standsIn } from "./choice.ts";
import { useSteadyAccounts } from "./steady-accounts.ts";

/** The active account and the one that its user had chosen, while the program has put one in the other's place. */
function useStandIn(): { now: AccountView; chosen: AccountView | undefined } | undefined {
  const { status, accounts, active } = useApp();
  if (!status || !active || !standsIn(status)) return undefined;
  return { now: active, chosen: accounts.find(({ key }) => key === status.chosenAccount) };
}

const whyText = (now: AccountView, chosen: AccountView | undefined): string =>
  chosen
    ? t("Akun pilihan Anda, {chosen}, belum terhubung saat {now} tersambung.", { chosen: chosen.label, now: now.label })
    : t("Akun ini aktif sendiri karena belum ada akun yang Anda pilih.");

/** Stands over every screen until its user has said which account they work on. */
export function AccountChoiceNote() {
  const { status, active, accounts, setActive } = useApp();
  const standIn = useStandIn();
  if (standIn) {
    const { now, chosen } = standIn;
    return (
      <section className="banner banner-warn" role="alert" {...AI_DENY}>
        <p className="banner-text">
          <b>{t("Akun aktif sekarang {label}.", { label: now.label })}</b> {whyText(now, chosen)}{" "}
          {t("Order cepat bertanya dulu sampai Anda menjawab.")}
        </p>
        <span className="banner-answers" {...SINGLE_PRESS}>
          {chosen?.online && (
            <Button onClick={() => setActive(chosen.key)}>{t("Kembali ke {label}", { label: chosen.label })}</Button>
          )}
          <Button kind="main" onClick={() => setActive(now.key)}>
            {t("Pakai {label}", { label: now.label })}
          </Button>
        </span>
      </section>
    );
  }
  return status && !active && accounts.some(({ online }) => online) ? <ChooseAccount /> : null;
}

/** After the active account was removed. */
function ChooseAccount() {
  const { setActive } = useApp();
  const accounts = useSteadyAccounts().filter(({ online }) => online);
  return (
    <section className="banner banner-warn" role="alert" {...AI_DENY}>
      <p className="banner-text">
        <b>{t("Akun mana yang mau Anda lihat?")}</b>{" "}
        {t("Belum ada akun aktif. Order dan layar mengikuti akun yang dipilih.")}
      </p>
      <span className="banner-answers" {...SINGLE_PRESS}>
        {accounts.map(({ key, label }) => (
          <Button key={key} onClick={() => setActive(key)}>
            {label}
          </Button>
        ))}
      </span>
    </section>
  );
}

/** Stands before the first order that would go to an account which its user has not chosen. */
export function AccountQuestion() {
  const standIn = useStandIn();
  return accountAsked.use() && standIn ? <Question {...standIn} /> : null;
}

function Question({ now, chosen }: { now: AccountView; chosen: AccountView | undefined }) {
  const { setActive } = useApp();
  const armed = useArmed();
  const close = () => accountAsked.set(false);
  return (
    <Dialog
      title={t("Kirim order ke akun {label}?", { label: now.label })}
      urgent
      onClose={close}
      actions={
        <>
          <Button data-autofocus onClick={close}>
            {t("Batal")}
          </Button>
          {chosen?.online && (
            <Button disabled={!armed} onClick={() => setActive(chosen.key)}>
              {t("Kembali ke {label}", { label: chosen.label })}
            </Button>
          )}
          <Button kind="main" disabled={!armed} onClick={() => setActive(now.key)}>
            {t("Pakai {label}", { label: now.label })}
          </Button>
        </>
      }
    >
      <p>{whyText(now, chosen)}</p>
      <p className="muted">{t("Klik tadi belum mengirim apa pun.")}</p>
    </Dialog>
  );
}
