/*
 * Decides on which real accounts the team may send orders, and shows what is still open where it
 * may not. Switching an account on first swaps its switch for a question, and the setting is saved
 * after the confirmation; switching off saves at once. Accounts that aren't allowed also get
 * StillOpen, because taking the permission away here doesn't cancel orders that already wait at
 * the broker. That part reads the open cases of its account and can cancel the waiting ones.
 */
import { Fragment, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { mayBeReal } from "../../../shared/status.ts";
import { useApp } from "../../base/app-context.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { SettingRow, SettingSwitch } from "../section.tsx";
import { useTeamChange } from "./team-change.ts";

/** What the team still has at the broker of an account where it may send nothing new. */
function StillOpen({ account }: { account: string }) {
  // Until the first answer arrives the list below is empty, and neither hint is drawn.
  const { data, refresh } = useTool("list_team_cases", { account, open: true }, 5000);
  const [error, setError] = useState<string>();
  const cases = data?.cases ?? [];
  // Waiting entries are kept as cases, since cancel needs their ids; for active ones the count is
  // enough, as the link here doesn't close positions.
  const waiting = cases.filter(({ status }) => status === "waiting_entry");
  const held = cases.filter(({ status }) => status === "active").length;
  // Cancels one case after the other. A refusal doesn't stop the loop, so the remaining orders are
  // still tried; if several are refused, the last error is the one shown. The list is read again
  // at the end, whether or not all succeeded.
  async function cancel() {
    setError(undefined);
    for (const { id } of waiting) {
      const answer = await callTool("cancel_team_case", { account, id });
      if (!answer.ok) setError(answer.error);
    }
    refresh();
  }
  return (
    <>
      {held > 0 && (
        <p className="settings-hint">
          {t("Posisi dari {n} peluang masih dijaga tim: AI bisa merapatkan SL atau menutupnya.", { n: held })}
        </p>
      )}
      {waiting.length > 0 && (
        <p className="settings-hint">
          {t("Order dari {n} peluang masih menunggu harga dan bisa terisi.", { n: waiting.length })}{" "}
          <button type="button" className="link" onClick={cancel}>
            {t("Batalkan order itu")}
          </button>
        </p>
      )}
      {error && <ErrorText>{error}</ErrorText>}
    </>
  );
}

/** On which real accounts the team's orders go out. The way to real money takes two clicks, the way back one. */
export function RealAccounts({ allowed }: { allowed: string[] }) {
  const real = useApp().accounts.filter(mayBeReal);
  const [change, error] = useTeamChange();
  // The key of the account whose question is open. There is one for the whole list, so asking
  // about a second account closes the first question.
  const [asking, setAsking] = useState<string>();
  // Closes the question before saving, so the row goes back to its switch, which shows the
  // permission from allowed and not the click.
  const allow = (key: string, on: boolean) => {
    setAsking(undefined);
    // Starts from the settings handed in at saving time, not from the allowed prop, so a list that
    // is out of date on screen can't drop another account. The key is removed first and then
    // appended if on, which prevents duplicates: from ["a", "b"], allowing "b" gives ["a", "b"]
    // and forbidding it gives ["a"].
    change(({ sendAccounts }) => ({
      sendAccounts: [...sendAccounts.filter((one) => one !== key), ...(on ? [key] : [])],
    }));
  };
  return (
    <div className="settings-part" id="tim-akun">
      <div>
        <h4>{t("Kirim order di akun real")}</h4>
        <p className="settings-hint">
          {t(
            "Di akun demo tim boleh mengirim order. Di akun real, peluang berjalan sebagai simulasi sampai Anda menyalakan sakelar akun itu.",
          )}
        </p>
      </div>
      {real.length === 0 && <p className="muted">{t("Belum ada akun real yang dikenal aplikasi.")}</p>}
      {real.map(({ key, label, server }) => (
        <Fragment key={key}>
          <SettingRow name={label} help={server}>
            {asking === key ? (
              <>
                {/* The focused switch is gone, so the harmless answer takes the focus. */}
                <Button autoFocus onClick={() => setAsking(undefined)}>
                  {t("Batal")}
                </Button>
                {/* This button appears where the switch was: the second press of a double click must not answer. */}
                <Button kind="main" onClick={() => allow(key, true)} {...SINGLE_PRESS}>
                  {t("Ya, izinkan order sungguhan")}
                </Button>
              </>
            ) : (
              <>
                {allowed.includes(key) ? (
                  <span className="settings-tag" data-tone="live">
                    {t("Tim boleh kirim order")}
                  </span>
                ) : (
                  <span className="muted">{t("Simulasi saja")}</span>
                )}
                <SettingSwitch
                  label={t("Izinkan tim mengirim order di akun {label}", { label })}
                  on={allowed.includes(key)}
                  onChange={(on) => (on ? setAsking(key) : allow(key, false))}
                />
              </>
            )}
          </SettingRow>
          {!allowed.includes(key) && <StillOpen account={key} />}
        </Fragment>
      ))}
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
