import { useEffect, useLayoutEffect } from "react";
import { goesBy } from "../../../core/analysis/positions.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { lotText } from "../../base/format.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { typeName } from "../../base/type-name.ts";
import { CloseOneDialog } from "../../closing/close-dialog.tsx";
import { useAutoStopRemoval } from "../../orders/auto-stop.tsx";
import { goneText } from "../../orders/level-fields.tsx";
import { useQuickOrderMode } from "../../orders/quick-mode.ts";
import type { LevelChanges, TypedLevels } from "../../orders/typed-levels.ts";
import { useSlip } from "../../slip/open-slip.ts";
import { type QuickMode, saveQuickOrderSettings } from "../../slip/quick-settings.ts";
import { meetSymbolOfOthers } from "../charts/multi-chart.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";
import { sayBad } from "../messages.ts";
import { BeastFirstUse } from "../quick-queue/first-use.tsx";
import { askedClose, type EditedLevels, editedLevels, onceFilled } from "./actions.ts";
import { LevelsDialog } from "./levels-dialog.tsx";
import { modifyOrder, tradeName } from "./line-actions.ts";
import { leaveClicks, quickOrders, useBeastQueue } from "./senders.ts";

/** Clicks wait only while the screen that shows them is there, and in the mode that they were made in. */
function useQueueRules(): void {
  const account = useAccountKey();
  const queue = useBeastQueue();
  const { limit, ageSec, mode: quickMode, ready } = useQuickOrderMode();
  const { mode } = useApp();
  const left = ready && quickMode !== "beast";
  useLayoutEffect(() => {
    queue.rules = { limit, ageSec };
  }, [queue, limit, ageSec]);
  useLayoutEffect(() => () => leaveClicks(account), [account]);
  useLayoutEffect(() => {
    if (!left) return;
    // An old refusal would stand beside orders that go through. What is not certain has a note of its own.
    queue.clear();
    queue.halt(t("mode Sell/Buy berganti"));
  }, [queue, left]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a click made in simulation must never become a real order
  useLayoutEffect(() => void queue.halt(t("mode LIVE atau simulasi berganti")), [queue, mode]);
}

async function answerFirstUse(mode: QuickMode): Promise<void> {
  quickOrders.asking.set(false);
  const error = await saveQuickOrderSettings({ mode });
  if (error) sayBad(error);
}

function OpenLevels({ target: opened }: { target: EditedLevels }) {
  const account = useAccountKey();
  const openSlip = useSlip();
  const removeAutoStop = useAutoStopRemoval();
  const { connected } = useApp();
  const lists = { p: usePositions(), o: useOrders() };
  const { p: positions = [], o: orders = [] } = lists;
  const target = onceFilled(opened, positions, orders);
  const { digits } = target;
  const position = target.kind === "p" ? positions.find((one) => goesBy(one, target.ticket)) : undefined;
  const trade = target.kind === "p" ? position : orders.find(({ ticket }) => ticket === target.ticket);
  const what = trade && `${typeName(trade.type)} ${lotText(trade.volume)} lot ${trade.symbol}`;
  const name = [what, tradeName(target)].filter(Boolean).join(", ");
  const close = () => editedLevels.set(null);
  const submit = (changes: LevelChanges, before: LevelChanges) => {
    close();
    // Its lots may change while the slip is open, which tells them itself.
    const which = { name: tradeName(target) };
    const title = changes.price === undefined ? t("Ubah SL / TP {name}", which) : t("Ubah {name}", which);
    // What was refused, or not sent after all, can be mended.
    let spent = false;
    openSlip({
      ...{ title, digits, before },
      ...modifyOrder(target, changes, account),
      onSpent() {
        spent = true;
      },
      onClose() {
        if (!spent) editedLevels.set(opened);
      },
    });
  };
  const onRemoveAutoStop = () => {
    close();
    // The levels may still be to change, now that they stay where they are put.
    removeAutoStop(target.ticket, { onClose: () => editedLevels.set(opened) });
  };
  // Since the dialog was opened, a stop may have trailed.
  const { sl, tp } = trade ?? target;
  const price = target.price && (trade?.price_open ?? target.price);
  const limitPrice = trade && "limit_price" in trade ? trade.limit_price : undefined;
  const onType = (typed: TypedLevels) => editedLevels.set({ ...opened, typed });
  const hasFilled = target !== opened;
  const gone = connected && lists[target.kind] && !trade ? goneText(target.kind === "o") : undefined;
  return (
    <LevelsDialog
      {...target}
      {...{ sl, tp, price, limitPrice, position, name, digits, hasFilled, gone, onType }}
      onSubmit={submit}
      onRemoveAutoStop={onRemoveAutoStop}
      onClose={close}
    />
  );
}

function OpenClose(asked: { ticket: number; isStray: boolean }) {
  const { digits, baseName } = useMarket();
  const list = usePositions() ?? [];
  const close = () => askedClose.set(null);
  return (
    <CloseOneDialog {...{ ...asked, list, digits }} nameOf={baseName} onClose={close} onTried={meetSymbolOfOthers} />
  );
}

/** Keeps the queue for the screen, and shows the questions that trading on the chart asks. */
export function TradingHost() {
  useQueueRules();
  const { connected } = useApp();
  const { ageSec } = useQuickOrderMode();
  const asking = quickOrders.asking.use();
  const levels = editedLevels.use();
  const account = useAccountKey();
  const close = askedClose.use();
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked on one account, it must not be answered for another
  useEffect(() => () => quickOrders.asking.set(false), [account]);
  useEffect(() => {
    // If the connection is lost, drop the question: opened again by its return, it could take a key for an answer.
    if (connected || !close) return;
    askedClose.set(null);
    // Whoever was about to say yes must not take that for their closing.
    sayBad(`${t("MT5 tidak terhubung.")} ${t("Posisi #{ticket} tidak ditutup.", { ticket: close.ticket })}`);
  }, [connected, close]);
  return (
    <>
      {connected && asking && (
        <BeastFirstUse
          ageSec={ageSec}
          onBeast={() => void answerFirstUse("beast")}
          onSlip={() => void answerFirstUse("slip")}
        />
      )}
      {levels && levels.account === account && <OpenLevels target={levels} />}
      {connected && close && <OpenClose {...close} />}
    </>
  );
}
