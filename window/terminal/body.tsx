import { useEffect, useRef } from "react";
import { z } from "zod";
import { keepsKeyboard } from "../ai-control/guide/user-idle.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { keyboardTaken } from "../base/widgets/layers.ts";
import { withoutKeys } from "./input.ts";
import { activeEmulator, mountTerminal, typeIntoActive } from "./sessions.ts";
import { tabName } from "./starter/agents.ts";
import { StarterCard } from "./starter/cards.tsx";
import { activeTab, terminalTabs } from "./tabs.ts";

/** What an AI types, as the detail of the event "zuv-term-type": a text, or what one key sends. */
const TYPED = z.union([z.string().transform(withoutKeys), z.object({ key: z.string() }).transform(({ key }) => key)]);

/** From the press that opens a tab until its shell is there. */
const OPENS_MS = 5000;

function onTyped(event: Event): void {
  if (event instanceof CustomEvent) typeIntoActive(TYPED.parse(event.detail));
}

function Screen({ tab, shown }: { tab: number; shown: boolean }) {
  const screen = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (screen.current) mountTerminal(tab, screen.current);
  }, [tab]);
  return <div ref={screen} className="tm-screen" hidden={!shown} />;
}

interface TerminalBodyProps {
  symbol: string;
  /** It is neither shown nor reached, and goes on. */
  closed: boolean;
}

export function TerminalBody({ symbol, closed }: TerminalBodyProps) {
  const { tabs, active } = terminalTabs.use();
  const tab = activeTab();
  const name = tab && tabName(tab.agent, tabs.indexOf(tab));
  const body = useRef<HTMLDivElement>(null);
  const screens = useRef<HTMLDivElement>(null);
  const seen = useRef({ active: 0, count: 0 });

  useEffect(() => {
    const element = body.current;
    const sizes = new ResizeObserver(() => activeEmulator()?.fit());
    if (screens.current) sizes.observe(screens.current);
    element?.addEventListener("zuv-term-type", onTyped);
    return () => {
      sizes.disconnect();
      element?.removeEventListener("zuv-term-type", onTyped);
    };
  }, []);

  // Whoever opens, closes or picks a tab types next.
  useEffect(() => {
    const { active: before, count } = seen.current;
    seen.current = { active, count: tabs.length };
    // A task's tab has come beside the one in front, while its user is at work elsewhere.
    if (active === before && tabs.length > count) return;
    activeEmulator()?.fit();
    // What a scheduled task opens leaves the keyboard where its user has put it: the next lot or price is typed there.
    if (!keepsKeyboard(OPENS_MS) && !keyboardTaken()) activeEmulator()?.focus();
  }, [active, tabs.length]);

  return (
    <div ref={body} className="tm-body" inert={closed} {...aiConfirm("terminalInput", name, String(active))}>
      <div className="tm-session">
        {tab?.error && (
          <p className="tm-error" role="alert">
            {tab.error}
          </p>
        )}
        <div ref={screens} className="tm-screens">
          {tabs.map(({ key }) => (
            <Screen key={key} tab={key} shown={key === active} />
          ))}
        </div>
      </div>
      {tab && <StarterCard tab={tab} symbol={symbol} />}
    </div>
  );
}
