import { type ReactNode, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { armedText, whileAway } from "./armed.ts";
import { accountAsked, standsIn } from "./choice.ts";
import { useSteadyAccounts } from "./steady-accounts.ts";
import { AccountKindTag, AccountWho } from "./widgets.tsx";
import "./choice-note.css";

const ARMED_MS = 4000;

/** The active account and the one that the user chose, while the program has replaced the chosen one. */
function useStandIn(): { now: AccountView; chosen: AccountView | undefined } | undefined {
  const { status, accounts, active } = useApp();
  if (!status || !active || !standsIn(status)) return undefined;
  return { now: active, chosen: accounts.find(({ key }) => key === status.chosenAccount) };
}

const whyText = (now: AccountView, chosen: AccountView | undefined): string =>
  chosen
    ? t("Akun {chosen} tidak terhubung saat {now} tersambung.", { chosen: chosen.label, now: now.label })
    : t("Akun ini aktif sendiri karena belum ada akun yang Anda pilih.");

/** To its user the account that took over may be the same one, under its broker's new name: its limits stay behind. */
function LimitsLeft({ chosen }: { chosen: AccountView }) {
  const [own, setOwn] = useState(false);
  useEffect(() => {
    void windowApi.riskAccountGet(chosen.key).then((answer) => {
      setOwn(answer.ok && Object.keys(answer.data?.override ?? {}).length > 0);
    });
  }, [chosen.key]);
  return own && <b>{t("Batas risiko khusus {label} tidak berlaku di sini.", { label: chosen.label })} </b>;
}

/** Stands until its user has decided: the account may be the same one, or another. */
const LimitsOfSameLogin = ({ label }: { label: string }) => (
  <>
    <b>{t("Batas risiko khusus {label} tidak berlaku di sini.", { label })}</b>{" "}
    {t(
      "Login-nya sama, tapi servernya lain, jadi yang berlaku batas bawaan. Atur batas akun ini, atau hapus {label} dari daftar:",
      { label },
    )}{" "}
    <a href="#/pengaturan/akun">{t("Akun MT5")}</a>
  </>
);

/** Of every account: the program may have made several active, one after the other, before its user looks. */
function LeftBehind() {
  const { accounts } = useApp();
  const armed = useTool("list_automations", { kind: "conditional" }, ARMED_MS).data?.armed ?? [];
  return accounts.map((account) => {
    const what = armedText(whileAway(account, armed));
    return what && <b key={account.key}>{t("Di akun {label}: {what}.", { label: account.label, what })} </b>;
  });
}

/** The note appears by itself, so its buttons stay off for a moment: a click may be meant for what stood there. */
function Note({ text, answers }: { text: ReactNode; answers: readonly { account: AccountView; name: string }[] }) {
  const { setActive } = useApp();
  const armed = useArmed("by itself");
  return (
    <section className="account-note" role="alert" {...AI_DENY} {...SINGLE_PRESS}>
      <p>{text}</p>
      {answers.map(({ account, name }) => (
        <Button key={account.key} small disabled={!armed} onClick={() => setActive(account.key)}>
          {name}
        </Button>
      ))}
    </section>
  );
}

/** Stands over every screen until its user has said which account they work on. */
export function AccountChoiceNote() {
  const { status, active } = useApp();
  const standIn = useStandIn();
  const online = useSteadyAccounts().filter((account) => account.online);
  if (standIn) {
    const { now, chosen } = standIn;
    const text = (
      <>
        <b>{t("Akun aktif sekarang {label}.", { label: now.label })}</b> <AccountKindTag a={now} />{" "}
        {whyText(now, chosen)} {chosen && <LimitsLeft chosen={chosen} />}
        <LeftBehind />
        {t("Order cepat bertanya dulu sampai Anda menjawab.")}
      </>
    );
    const back = chosen?.online ? [{ account: chosen, name: t("Kembali ke {label}", { label: chosen.label }) }] : [];
    return (
      <Note
        key={now.key}
        text={text}
        answers={[...back, { account: now, name: t("Pakai {label}", { label: now.label }) }]}
      />
    );
  }
  if (active?.online && active.limitsLeft) {
    return <Note text={<LimitsOfSameLogin label={active.limitsLeft} />} answers={[]} />;
  }
  // After the active account was removed, none is active until the user picks one.
  if (!status || active || online.length === 0) return null;
  const text = (
    <>
      <b>{t("Akun mana yang mau Anda lihat?")}</b>{" "}
      {t("Belum ada akun aktif. Order dan layar mengikuti akun yang dipilih.")}
    </>
  );
  return <Note text={text} answers={online.map((account) => ({ account, name: account.label }))} />;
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
      <AccountWho a={now} lines="login" />
      <p>{whyText(now, chosen)}</p>
      <p className="muted">{t("Klik tadi belum mengirim apa pun.")}</p>
    </Dialog>
  );
}
