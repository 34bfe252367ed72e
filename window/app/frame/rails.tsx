/*
 * Draws the two rails beside the screen. MainRail holds the menu groups, the theme switch and the
 * connection's state; RightRail holds the links of the place "right" and whatever children its
 * caller adds. Both contain PanelButtons at their top and bottom end, and each of those shows a
 * panel's button only if the panel's stored position matches, so a button follows its panel from
 * rail to rail. Badge texts are gathered per route first and then handed to MenuLink. The
 * components keep no state of their own: they read shared stores and hooks, and write through
 * calls such as saveSettings.
 */
import { type ReactNode, useEffect } from "react";
import { t, tText } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { alertLog, priceAlerts } from "../../alerts/store.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { useUnseenAlerts, useUpdateState } from "../../base/data/use-main-data.ts";
import type { ScreenRoute } from "../../base/routes.ts";
import { saveSettings } from "../../base/state/settings.ts";
import { AI_ALLOW, aiAllow } from "../../base/widgets/ai-marks.ts";
import { BrandMark } from "../../base/widgets/brand-mark.tsx";
import { useCommands } from "../../base/widgets/commands.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { RailButton, RailLink, RailTip } from "../../base/widgets/rail-button.tsx";
import { useDarkScheme } from "../../base/widgets/use-dark-scheme.ts";
import { eaChip } from "../../connection/ea-chip.ts";
import { highImpactSoon, useNewsCalendar } from "../../news/news.ts";
import { openTerminalOnMarket, terminalOpen, toggleTerminal } from "../../panels/open-terminal.ts";
import { railEndOf, railOf, terminalBoxStore, toolboxBoxStore } from "../../panels/panel-box.ts";
import { ToolboxRailButton } from "../../panels/toolbox.tsx";
import { useTeamCasesText } from "../../team/use-cases-text.ts";
import { useWaitingFindingsText } from "../../watches/use-watch-board.ts";
import { alertNews } from "./alert-news.ts";
import { leftRailGroups, type MenuEntry, menuAt } from "./menu.ts";
import "./rails.css";

type Rail = "left" | "right";

/**
 * The badge's text is drawn as a mere mark; its words go into the tooltip and, after a comma, into
 * the accessible label. Undefined means no mark.
 */
function MenuLink(props: { side: Rail; entry: MenuEntry; current: boolean; badge?: string }) {
  const { side, entry, current, badge } = props;
  const label = tText(entry.label);
  return (
    <RailLink
      side={side}
      route={entry.route}
      current={current}
      badge={badge !== undefined}
      label={badge ? `${label}, ${badge}` : label}
      title={label}
      detail={badge}
    >
      <Icon name={entry.icon} />
    </RailLink>
  );
}

function TerminalButton({ side, onPasar }: { side: Rail; onPasar: boolean }) {
  // The store is read first, so that its hook runs in each render; with the operands swapped it
  // would be skipped off the market screen. Elsewhere the button counts as closed even if the
  // stored state says open, because the terminal is shown on the market screen.
  const open = terminalOpen.use() && onPasar;
  // The market screen has the key itself: there it also works while the rails are out of sight.
  useCommands([{ keys: "Ctrl+`", whileTyping: true, when: !onPasar, run: openTerminalOnMarket }]);
  // On the market screen a click toggles the terminal. On other screens it only ever opens it
  // there, in line with the label, which then says "open".
  return (
    <RailButton
      side={side}
      pressed={open}
      label={open ? t("Tutup terminal (Ctrl+`)") : t("Buka terminal AI (Ctrl+`)")}
      title={t("Terminal AI")}
      detail={open ? t("Tutup (Ctrl+`)") : t("Claude, Codex, Gemini, atau Qwen di layar Pasar (Ctrl+`)")}
      onClick={onPasar ? toggleTerminal : openTerminalOnMarket}
    >
      <Icon name="terminal" />
    </RailButton>
  );
}

/** The buttons of the panels whose place is at this end of this rail. */
function PanelButtons({ side, end, onPasar }: { side: Rail; end: "top" | "bottom"; onPasar: boolean }) {
  const toolbox = toolboxBoxStore.use();
  const terminal = terminalBoxStore.use();
  // Both conditions must hold, so a panel matches at most one combination of side and end. One
  // whose position gives "left" and "bottom" has its button in the foot of the left rail and in
  // none of the other three groups.
  const isHere = ({ pos }: typeof toolbox) => railOf(pos) === side && railEndOf(pos) === end;
  const hasToolbox = isHere(toolbox);
  const hasTerminal = isHere(terminal);
  // Without this an empty group would remain in the rail.
  if (!hasToolbox && !hasTerminal) return null;
  return (
    <div className="rail-group">
      {hasToolbox && <ToolboxRailButton side={side} onPasar={onPasar} />}
      {hasTerminal && <TerminalButton side={side} onPasar={onPasar} />}
    </div>
  );
}

/**
 * Label, title and icon name what a click leads to, not what is on now: in the dark scheme it
 * shows the sun and saves "light". The click stores a definite theme.
 */
function ThemeToggle() {
  const dark = useDarkScheme();
  return (
    <RailButton
      side="left"
      label={dark ? t("Ganti ke tema terang") : t("Ganti ke tema gelap")}
      title={dark ? t("Tema terang") : t("Tema gelap")}
      onClick={() => void saveSettings({ theme: dark ? "light" : "dark" })}
      ai={aiAllow("look")}
    >
      <Icon name={dark ? "sun" : "moon"} />
    </RailButton>
  );
}

function EaStatus() {
  const { status, accounts } = useApp();
  const { text, state, lines } = eaChip(status);
  // Puts a line break before each line but the first: a, b, c become a, br, b, br, c. The line's
  // text is the key of its break, so the lines after the first must differ from each other.
  const detail: ReactNode[] = lines.flatMap((line, i) => (i === 0 ? [line] : [<br key={line} />, line]));
  // With no lines, detail becomes false instead of an empty list. The number in the item appears
  // only with more than one account: of three accounts with two online it shows 2, while a single
  // account shows none.
  return (
    <RailTip side="left" title={text} detail={detail.length > 0 && detail}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: its tooltip tells more, also to the keyboard */}
      <div className="rail-item rail-ea" role="status" aria-label={text} tabIndex={0} data-state={state}>
        <Icon name="plug" size={18} />
        <span>{accounts.length > 1 && accounts.filter((account) => account.online).length}</span>
      </div>
    </RailTip>
  );
}

/** The texts of the badges on the menu's entries. */
function useBadges(route: ScreenRoute): Partial<Record<ScreenRoute, string>> {
  const update = useUpdateState();
  const unseen = useUnseenAlerts();
  const asShown = useAsShown();
  const calendar = useNewsCalendar("XAUUSD");
  // Unseen alerts are undefined until they are loaded, and count as none until then.
  const ofExperts = unseen?.length ?? 0;
  const news = alertNews(unseen ?? [], alertLog.use(), priceAlerts.use());
  const fired = news.length;

  // Being on the alert screen is what marks these alerts as seen. The count is a dependency, so
  // one that arrives while the screen is open is reported too: going from 0 to 1 runs the effect
  // again. With a count of 0 nothing is called.
  useEffect(() => {
    if (route === "alert" && ofExperts > 0) void windowApi.alertsSeen();
  }, [route, ofExperts]);

  const soon = highImpactSoon(calendar.data?.events).length;
  // Takes the latest by time: of alerts at 5, 9 and 7 it is the one at 9. toSorted works on a
  // copy, so news keeps its order. With no news the text is empty, and it goes unused because
  // fired is then 0.
  const text = asShown(news.toSorted((a, b) => a.at - b.at).at(-1)?.text ?? "");
  // Spreading false adds no key, so a route without news stays undefined here, and that is how
  // MenuLink knows to draw no mark.
  return {
    ...(fired > 0 && {
      alert:
        fired === 1 ? t("Terpicu: {text}", { text }) : t("{n} alert terpicu, terakhir: {text}", { n: fired, text }),
    }),
    ...(soon > 0 && { kalender: t("{n} berita berdampak besar dalam 3 jam", { n: soon }) }),
    ...(update?.state === "available" && { pengaturan: t("Versi {v} tersedia", { v: update.latest ?? "" }) }),
  };
}

/** The menu, and what concerns the whole program. */
export function MainRail({ route }: { route: ScreenRoute }) {
  const { status } = useApp();
  const badges = useBadges(route);
  const version = status?.app.version ?? "";
  const onPasar = route === "pasar";
  // Shared by the groups in the middle and the entries at the foot, so badges and the current mark
  // work alike in both. It sets the key itself, because the foot maps over it directly.
  const link = (entry: MenuEntry) => (
    <MenuLink key={entry.route} side="left" entry={entry} current={route === entry.route} badge={badges[entry.route]} />
  );
  return (
    <nav className="rail" aria-label={t("Menu utama")} data-ai-region="rail" {...AI_ALLOW}>
      <RailTip side="left" title="Zuvara" detail={version && `Build v${version}`}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: its tooltip tells the version, also to the keyboard */}
        <div className="rail-brand" role="img" aria-label={`Zuvara, Build v${version}`} tabIndex={0}>
          <BrandMark size={26} />
        </div>
      </RailTip>
      <div className="rail-menu">
        {leftRailGroups().map((group) => (
          <ul key={group[0].route} className="rail-group">
            {group.map((entry) => (
              <li key={entry.route}>{link(entry)}</li>
            ))}
          </ul>
        ))}
        <PanelButtons side="left" end="top" onPasar={onPasar} />
      </div>
      <div className="rail-foot">
        <PanelButtons side="left" end="bottom" onPasar={onPasar} />
        <ThemeToggle />
        {menuAt("foot").map(link)}
        <EaStatus />
      </div>
    </nav>
  );
}

/** The ways to the automations and the AI team. */
function RightRailNav({ route }: { route?: ScreenRoute }) {
  // Both hooks are called while the object is built, before the early return below, so they run
  // even when there are no links to show.
  const badges: Partial<Record<ScreenRoute, string>> = { tim: useTeamCasesText(), otomasi: useWaitingFindingsText() };
  const links = menuAt("right");
  if (links.length === 0) return null;
  return (
    <nav className="mk-rrail-nav rail-group" aria-label={t("Otomasi dan tim AI")}>
      {links.map((entry) => (
        <MenuLink
          key={entry.route}
          side="right"
          entry={entry}
          current={entry.route === route}
          badge={badges[entry.route]}
        />
      ))}
    </nav>
  );
}

/** The market screen draws the rail itself, within its own body, and adds buttons to it. */
export function RightRail({ route, children }: { route: ScreenRoute; children?: ReactNode }) {
  // The caller's children come first, above the links. The route decides whether the terminal's
  // button toggles or leads to the market screen.
  const onPasar = route === "pasar";
  return (
    <div className="rail-right" data-ai-region="rail" {...AI_ALLOW}>
      {children}
      <RightRailNav route={route} />
      <PanelButtons side="right" end="top" onPasar={onPasar} />
      <div className="rail-foot">
        <PanelButtons side="right" end="bottom" onPasar={onPasar} />
      </div>
    </div>
  );
}
