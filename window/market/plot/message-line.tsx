import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { lotText } from "../../base/format.ts";
import { sideName } from "../../base/type-name.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { toolHint } from "../../drawings/kinds/index.ts";
import type { WayOn } from "../../slip/ways-on.ts";
import { useDrawingEditor } from "../drawings/context.tsx";
import { type Note, note, quickMessage } from "../messages.ts";
import { putMessageAway, quickOrders } from "../trading/senders.ts";
import { useUndo } from "../use-undo.ts";

const BELOW_LEGEND_PX = 5;

/** Stays below the legend, however many rows that has. */
function Line({ bad = false, children }: { bad?: boolean; children: ReactNode }) {
  const line = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    const own = line.current;
    const legend = own?.parentElement?.querySelector<HTMLElement>(".chart-legend-list");
    if (!own || !legend) return;
    const observer = new ResizeObserver(() => {
      own.style.top = `${legend.offsetTop + legend.offsetHeight + BELOW_LEGEND_PX}px`;
    });
    observer.observe(legend);
    return () => observer.disconnect();
  }, []);
  return (
    <p ref={line} className="mk-message" role={bad ? "alert" : "status"} {...AI_DENY}>
      {children}
    </p>
  );
}

/** Only for as long as an undo would take back what the note tells of, and nothing done since. */
function UndoOffer({ of }: { of: Note }) {
  const { stamp, undo } = useUndo();
  const [told, setTold] = useState({ of, stamp });
  if (told.of !== of) setTold({ of, stamp });
  if (stamp === 0 || stamp !== told.stamp) return null;
  return (
    <Button small data-undo-offer onClick={undo}>
      {t("Urungkan")}
    </Button>
  );
}

/** Whoever presses it has read the message. */
function goOn({ run }: WayOn): void {
  putMessageAway();
  run();
}

export function MessageLine() {
  const { accounts, active } = useApp();
  const quick = quickMessage.use();
  const noted = note.use();
  const late = quickOrders.late.usePart((out) => (active ? out.get(active.key) : undefined));
  const tool = useDrawingEditor().tool.use();
  const [taken, setTaken] = useState({ tool, quick });
  if (taken.tool !== tool) setTaken({ tool, quick });
  // If an order was clicked with a tool in hand, the tool's hint must not hide what became of the order.
  const isNews = quick !== null && quick !== taken.quick;
  if (late && !quick) {
    const what = { name: `${sideName(late.side)} ${late.symbol}`, lot: lotText(late.lot) };
    return <Line>{t("Menunggu MT5: {name} {lot} lot masih dikirim.", what)}</Line>;
  }
  if (tool && !isNews) return <Line>{`${toolHint(tool)} ${t("Esc untuk batal.")}`}</Line>;
  if (quick) {
    // The answer to an order may come while another account is on the screen.
    const other = quick.account === active?.key ? undefined : accounts.find(({ key }) => key === quick.account);
    const { action } = quick;
    return (
      <Line bad={quick.bad}>
        <AccountTag a={other} />
        {quick.text}
        {action && (
          <Button small onClick={() => goOn(action)}>
            {action.label}
          </Button>
        )}
      </Line>
    );
  }
  return (
    noted && (
      <Line>
        {noted.text}
        {noted.undoable && <UndoOffer of={noted} />}
      </Line>
    )
  );
}
