/*
 * Draws the bar above a screen: the account and its figures on the left, the state of connection,
 * AI, mode, chat and lock on the right. TopBar reads the account once and passes it down to the
 * full figures, to a short holder line, or to neither when the screen covers all accounts; a
 * missing account gives a waiting line instead. Results of closed trades come from a separate
 * hook, which is switched off where they are not shown. The small parts on the right read the
 * shared app state themselves and vanish when they have nothing to tell.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { marginState } from "../../../core/analysis/margin-state.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { ExecutionMode } from "../../../shared/status.ts";
import { freeMarginState, maskLogin } from "../../account/account.ts";
import type { ClosedProfit } from "../../account/closed-profit.ts";
import { CountedSince, Equity, FreeMargin, MarginLevel, SignedValue, UsdNote } from "../../account/figures.tsx";
import { useHideAccountNumbers } from "../../account/hidden-numbers.ts";
import { AccountSwitcher } from "../../account/switcher.tsx";
import { useClosedProfit } from "../../account/use-trade-profit.ts";
import { AiActivityPill } from "../../ai/pill.tsx";
import { windowApi } from "../../base/api.ts";
import { type AccountFigures, useAccount, useApp } from "../../base/app-context.ts";
import { formatWithUnit } from "../../base/format.ts";
import { lockKeys } from "../../base/platform.ts";
import { useWindowEvent } from "../../base/state/events.ts";
import { AI_ALLOW, AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { ConnectionStatus } from "../../connection/status.tsx";
import { usePinState } from "../../pin/state.ts";
import { TeamCasesBanner } from "./team-cases-banner.tsx";
import "./top-bar.css";

/** A change of today's result within this time after a close is taken for the close's. */
const AFTER_CLOSE_MS = 20_000;
/**
 * How long the mark of a flash stays on the figure.
 */
const FLASH_MS = 900;

/** Which way today's closed result has just gone, after positions were closed here. */
function useCloseFlash(net: number | undefined): "up" | "down" | undefined {
  const [flash, setFlash] = useState<"up" | "down">();
  // Minus infinity makes the time since the last close infinite, so no change flashes before the
  // first close event.
  const closedAt = useRef(Number.NEGATIVE_INFINITY);
  // Starts with the first value, so the effect's first run sees no change.
  const before = useRef(net);
  useWindowEvent("zuv:closed", () => {
    closedAt.current = performance.now();
  });
  useEffect(() => {
    const was = before.current;
    // Noted before any return, so the next run compares with the value just before it. When the
    // result goes from 100 to undefined and then to 40, neither step flashes, because one side of
    // each comparison is undefined.
    before.current = net;
    if (was === undefined || net === undefined || was === net) return;
    // The event only notes the time, as the new result arrives later. A fall from 100 to 85 five
    // seconds after a close flashes "down"; at 25 seconds it is ignored. performance.now does not
    // jump when the system clock is set.
    if (performance.now() - closedAt.current > AFTER_CLOSE_MS) return;
    setFlash(net > was ? "up" : "down");
    const timer = setTimeout(() => setFlash(undefined), FLASH_MS);
    // A further change within the flash cancels the old timer, which would otherwise cut the newer
    // flash short.
    return () => clearTimeout(timer);
  }, [net]);
  return flash;
}

/**
 * Zero has its own sentence, since the other one speaks of swap and commission already counted in.
 */
const tradesText = (n: number): string =>
  n === 0 ? t("Belum ada trade yang ditutup") : t("{n} trade ditutup, sudah termasuk swap dan komisi", { n });

interface FigureProps {
  term: ReactNode;
  tip?: string;
  /** May give way to the chat panel. */
  yields?: boolean;
  /** A result of closed trades. */
  closed?: boolean;
  flash?: "up" | "down";
  children: ReactNode;
}

function Figure({ term, tip, yields, closed, flash, children }: FigureProps) {
  // React writes false into a data attribute as the text "false", which a selector for the bare
  // attribute would still match; undefined leaves the attribute out.
  const figure = (
    <dl className="bar-figure" data-yields={yields || undefined} data-closed={closed} data-flash={flash}>
      <dt>{term}</dt>
      <dd>{children}</dd>
    </dl>
  );
  // Without a text the figure stands alone, with no tooltip around it.
  return tip ? <Tip text={tip}>{figure}</Tip> : figure;
}

function ClosedFigures({ closed }: { closed: ClosedProfit | undefined }) {
  // The empty object lets both parts be undefined while the results are missing. The figures then
  // keep their place, and their tips explain the term instead of counting trades.
  const { today, week } = closed ?? {};
  // Only today's result flashes; the week's figure changes without a mark.
  const flash = useCloseFlash(today?.net);
  return (
    <>
      <Figure
        term={
          <>
            {t("Hari ini")} <CountedSince start={today?.since} />
          </>
        }
        closed
        tip={
          today
            ? `${t("Hari ini sejak 00.00 WIB.")} ${tradesText(today.trades)}`
            : t("Profit yang sudah ditutup hari ini (WIB)")
        }
        flash={flash}
      >
        <SignedValue value={today?.net} />
        <UsdNote value={today?.net} signed />
      </Figure>
      <Figure
        term={
          <>
            {t("Minggu ini")} <CountedSince start={week?.since} />
          </>
        }
        closed
        tip={
          week
            ? `${t("Minggu ini sejak Senin 00.00 WIB.")} ${tradesText(week.trades)}`
            : t("Profit yang sudah ditutup minggu ini (WIB)")
        }
      >
        <SignedValue value={week?.net} />
        <UsdNote value={week?.net} signed />
      </Figure>
    </>
  );
}

/**
 * Only margin level and free margin may give way, and only while their state is "ok". As soon as
 * either needs attention it keeps its place beside the chat.
 */
function Figures({ account, closed }: { account: AccountFigures; closed: ClosedProfit | undefined }) {
  return (
    <div className="bar-figures">
      <ClosedFigures closed={closed} />
      <Figure term="Equity">
        <Equity account={account}>{formatWithUnit(account.equity, account.currency)}</Equity>
        <UsdNote value={account.equity} />
      </Figure>
      <Figure term="Floating">
        <SignedValue value={account.floating_profit} />
        <UsdNote value={account.floating_profit} signed />
      </Figure>
      <Figure term="Margin level" yields={marginState(account) === "ok"}>
        <MarginLevel account={account} />
      </Figure>
      <Figure term="Free margin" yields={freeMarginState(account) === "ok"}>
        <FreeMargin account={account} />
        <UsdNote value={account.free_margin} />
      </Figure>
    </div>
  );
}

/** Whose account it is, where the screen itself shows the figures. */
function Holder({ account }: { account: AccountFigures }) {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  // TopBar shows the account switcher under this same condition, so the name is enough here.
  // Without a switcher the login is added, and hiding numbers masks it and drops the server as
  // well.
  if (accounts.length > 0) return <p className="bar-holder">{account.name}</p>;
  return (
    <p className="bar-holder">
      <b>{account.name}</b> Login {hidden ? maskLogin(String(account.login)) : `${account.login}, ${account.server}`}
    </p>
  );
}

function WaitingLine() {
  // Stands in for the figures whenever TopBar has no account to show, be it for lack of a
  // connection or of data.
  const { connected, accounts, active } = useApp();
  // Which one is meant is asked over the screen.
  if (!active && accounts.some(({ online }) => online)) return null;
  // The connection is tested first: a connected account whose data is still to come is being read.
  // Without one, the text names the active account, or says that no EA is connected if there is
  // none.
  const text = connected
    ? t("Membaca akun…")
    : active
      ? t("EA akun {label} belum terhubung.", { label: active.label })
      : t("Belum ada EA yang terhubung.");
  return <p className="bar-holder muted">{text}</p>;
}

function ModeBadge({ mode }: { mode: ExecutionMode }) {
  // Any mode other than "LIVE" is presented as simulation. The badge is a link to the setting, so
  // a click alone does not change the mode.
  const live = mode === "LIVE";
  const label = live
    ? t("Mode LIVE: order dikirim ke broker. Klik untuk mengubah.")
    : t("Mode simulasi: order hanya divalidasi, tidak dikirim. Klik untuk mengubah.");
  return (
    <Tip text={label} named>
      <a className="mode-badge" data-live={live || undefined} href="#/pengaturan/order/mode" aria-label={label}>
        <Icon name={live ? "send" : "flask"} size={14} />
        {live ? "LIVE" : t("Simulasi")}
      </a>
    </Tip>
  );
}

/** Holds on every screen: watches, the team and tasks look as if they went on. */
function AiPausedBadge() {
  const { status, accounts } = useApp();
  // A missing status counts as not paused, so nothing shows until it has arrived.
  if (!status?.aiPause) return null;
  const label = t("AI tidak bisa mengirim, mengubah, atau menutup apa pun sampai dilanjutkan di Pengaturan > AI.");
  return (
    <Tip text={label}>
      <a className="mode-badge" href="#/pengaturan/ai/jeda" {...AI_DENY}>
        {accounts.length > 1 ? t("Order AI dijeda di semua akun") : t("Order AI dijeda")}
      </a>
    </Tip>
  );
}

function LockButton() {
  const { go } = useApp();
  const pin = usePinState();
  // Before the PIN's state is known, the button could not tell whether to lock or to lead to the
  // settings, so it stays away.
  if (!pin) return null;
  // The same button has two jobs: with a PIN set it locks at once, without one it opens the
  // settings page where a PIN can be set.
  return (
    <IconButton
      label={pin.set ? t("Kunci ZUV ({key})", { key: lockKeys() }) : t("Atur PIN untuk mengunci ZUV")}
      className={pin.set ? "" : "lock-unset"}
      onClick={() => (pin.set ? void windowApi.pinLockNow() : go("pengaturan/aman"))}
    >
      <Icon name={pin.set ? "t-lock" : "unlock"} size={18} />
    </IconButton>
  );
}

interface TopBarProps {
  /** The screen shows the account's figures itself. */
  compact?: boolean;
  /** The screen is about all accounts. */
  all?: boolean;
}

/** The active account with its key figures; whether its terminal answers, and what the window is set to do. */
export function TopBar({ compact = false, all = false }: TopBarProps) {
  const { accounts, connected, mode, chatOpen, toggleChat } = useApp();
  const { data } = useAccount();
  // The hook has to be called in each render, so it gets a flag instead of standing behind a
  // condition. The results are needed only where Figures is drawn, that is when neither compact
  // nor all is set.
  const closed = useClosedProfit(!compact && !all);
  // Data counts only while connected. Otherwise the waiting line takes the place of the figures,
  // even if data is still at hand.
  const account = connected ? data : undefined;
  // With all set, neither figures nor a waiting line appear, whatever the account. Otherwise a
  // missing account gives the waiting line, and compact chooses between the holder and the
  // figures.
  return (
    <header className="bar" data-several={accounts.length > 1 || undefined} data-ai-region="topbar">
      <div className="bar-left" {...AI_DENY}>
        {accounts.length > 0 && <AccountSwitcher all={all} />}
        {!all &&
          (account ? (
            compact ? (
              <Holder account={account} />
            ) : (
              <Figures account={account} closed={closed} />
            )
          ) : (
            <WaitingLine />
          ))}
      </div>
      <div className="bar-right" {...AI_ALLOW}>
        <TeamCasesBanner />
        <AiActivityPill />
        <ConnectionStatus all={all} />
        <AiPausedBadge />
        {mode && <ModeBadge mode={mode} />}
        <Button
          kind="quiet"
          className={chatOpen ? "chat-toggle chat-toggle-on" : "chat-toggle"}
          aria-pressed={chatOpen}
          onClick={toggleChat}
        >
          AI Chat
        </Button>
        <LockButton />
      </div>
    </header>
  );
}
