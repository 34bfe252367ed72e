/*
 * Turns rows of counts per account into a list of the accounts off the screen, each with a
 * sentence on what waits there and a button that makes it the active one. Names and the online
 * state come from the app context, trading blocks from a tool that answers for all accounts.
 * Without a row worth telling it renders nothing.
 */
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { type Armed, armedText, type KeptByExpert, type LeftToUser, type WhileAway } from "./armed.ts";
import { blockText } from "./terminal-block.tsx";
import "./elsewhere.css";

/**
 * Only `account` is required, so rows that carry just some of the counts fit too.
 */
type Counts = Pick<Armed, "account"> & Partial<Armed & KeptByExpert & WhileAway & LeftToUser>;

/** What waits on the accounts that aren't on the screen, and the way there. */
export function Elsewhere({ armed }: { armed: readonly Counts[] }) {
  const { accounts, active, setActive } = useApp();
  // A row is dropped if its account is no longer listed, is the active one, or has counts that
  // give no text.
  const others = armed.flatMap((one) => {
    const account = accounts.find(({ key }) => key === one.account);
    const text = armedText(one);
    return account && account.key !== active?.key && text ? [{ ...account, text }] : [];
  });
  const anyOnline = others.some(({ online }) => online);
  const limits = useToolForAll("get_trade_limits", 10_000, anyOnline).data?.accounts;
  // Has to stay below the hook above: React needs the same hooks to run in every render.
  if (others.length === 0) return null;
  // Until the limits have arrived, or for an account they lack, `blockText` is given undefined.
  const blockOf = (key: string) => blockText(limits?.find(({ account }) => account === key)?.result);
  return (
    <ul className="account-elsewhere" aria-label={t("Otomasi di akun lain")} {...AI_DENY} {...SINGLE_PRESS}>
      {others.map(({ key, label, online, text }) => (
        <li key={key}>
          <span>
            {t("Di akun {label}: {what}.", { label, what: text })} {online && blockOf(key)}
          </span>
          <Button small onClick={() => setActive(key, "to look")}>
            {t("Lihat akun {label}", { label })}
          </Button>
        </li>
      ))}
    </ul>
  );
}
