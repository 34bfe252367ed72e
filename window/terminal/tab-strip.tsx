/*
 * Draws a button for each terminal tab, with its closing button, the button for a new tab and a
 * context menu. It keeps only the open menu as its own state; tabs and the active key come from
 * `terminalTabs`, and a change there draws the strip again. Closing goes through `sessions.ts`,
 * which also ends the session and its emulator, while `removeTab` alone would drop just the tab.
 * After the last tab is closed, a new one takes its place.
 */
import { useId, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { IconButton } from "../base/widgets/button.tsx";
import type { Point } from "../base/widgets/floating.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { ContextMenu } from "../base/widgets/menu.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { activeEmulator, closeAllTabs, closeOtherTabs, closeTerminalTab } from "./sessions.ts";
import { tabName } from "./starter/agents.ts";
import { activateTab, newTerminalTab, terminalTabs } from "./tabs.ts";

/**
 * Defined outside the component so that it stays the same function between renders. React then
 * calls it when a tab becomes active, not on each render, which would pull the strip back while
 * the user scrolls it. It gets null when the tab is no longer active or goes away.
 */
const intoView = (tab: HTMLElement | null) => void tab?.scrollIntoView({ block: "nearest", inline: "nearest" });

export function TabStrip() {
  const { tabs, active } = terminalTabs.use();
  // Holds the key of the tab that was right-clicked, which need not be the active one. Undefined
  // means that no menu is open.
  const [menu, setMenu] = useState<Point & { tab: number }>();
  // Keeps the element ids unique in the page. The `aria-owns` list and the tab buttons must build
  // them alike from this and the tab's key.
  const id = useId();
  return (
    <div className="tm-strip">
      <div className="tm-tabs">
        {/* A tab list may contain only tabs, so it stands beside them and their closing buttons, and owns the tabs. */}
        <div
          className="unseen"
          role="tablist"
          aria-label={t("Sesi terminal")}
          aria-owns={tabs.map(({ key }) => `${id}-${key}`).join(" ")}
        />
        {tabs.map(({ key, agent }, i) => (
          <div key={key} ref={key === active ? intoView : undefined} className="tm-tab">
            <button
              type="button"
              id={`${id}-${key}`}
              role="tab"
              aria-selected={key === active}
              data-running={agent ?? undefined}
              onClick={() => (key === active ? activeEmulator()?.focus() : activateTab(key))}
              onContextMenu={(event) => {
                // Keeps the browser's own context menu from opening as well.
                event.preventDefault();
                setMenu({ tab: key, x: event.clientX, y: event.clientY });
              }}
            >
              {tabName(agent, i)}
            </button>
            <IconButton
              small
              className="tm-tab-x"
              label={t("Tutup sesi {n}", { n: i + 1 })}
              tip={t("Tutup sesi")}
              onClick={() => closeTerminalTab(key)}
              {...SINGLE_PRESS}
              {...aiConfirm("terminalInput")}
            >
              <Icon name="t-no" size={13} />
            </IconButton>
          </div>
        ))}
      </div>
      <div {...aiConfirm("terminalInput")}>
        <IconButton small className="tm-add" label={t("Sesi baru")} onClick={() => newTerminalTab()}>
          <Icon name="plus" size={16} />
        </IconButton>
        {menu && (
          <ContextMenu
            x={menu.x}
            y={menu.y}
            label={t("Sesi terminal")}
            items={[
              { label: t("Tutup tab"), run: () => closeTerminalTab(menu.tab) },
              { label: t("Tutup semua tab"), run: closeAllTabs },
              { label: t("Tutup tab lain"), when: tabs.length > 1, run: () => closeOtherTabs(menu.tab) },
            ]}
            onClose={() => setMenu(undefined)}
          />
        )}
      </div>
    </div>
  );
}
