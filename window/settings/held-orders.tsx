/*
 * Lists the pending conditional orders that wait because of the reason `conditional_unwanted`,
 * across all accounts of the app. `HeldOrders` splits them into those in view and those elsewhere,
 * and `Held` shows both counts. Its button sends only the ids in view to `keepSet` and passes the
 * pending answer up through `onKept`. A separate notice appears when an armed order falls under
 * old wishes, whether or not others are held.
 */
import { t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { useKeyInView, useNamesElsewhere } from "../account/name-elsewhere.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { refreshTool } from "../base/data/questions.ts";
import { useTool, useToolForEach } from "../base/data/use-tool.ts";
import { unlessHeld } from "../base/state/held-presses.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";

const EVERY_MS = 1500;

/** These conditional orders of AIs stay set, whatever their user has written or cancelled up to now. */
export async function keepSet(ids: readonly number[]) {
  // A rejected call becomes an ordinary failed answer here, so the list is refreshed after a
  // failure too, and the caller needs no catch of its own.
  const answer = await windowApi.keepConditionals(ids).catch(failed);
  refreshTool("list_automations");
  return answer;
}

interface HeldOrdersProps {
  /**
   * Receives the promise, not its result, so the parent can follow the call from the press on.
   */
  onKept(answer: ReturnType<typeof keepSet>): void;
}

/** Tells somebody who writes down a wish that AIs' conditional orders wait for them now. Those of other accounts are only named. */
export function HeldOrders({ onKept }: HeldOrdersProps) {
  const { accounts } = useApp();
  const inView = useKeyInView();
  const listed = useToolForEach("list_automations", accounts, EVERY_MS);
  const { data } = useTool("list_automations", undefined, EVERY_MS);
  // Each order keeps the account it was listed under, which the split below and the names depend
  // on.
  const held = [...listed].flatMap(([account, { conditional_orders }]) =>
    conditional_orders
      .filter(({ status, why }) => status === "pending" && isFor(why, "conditional_unwanted"))
      .map(({ id }) => ({ id, account })),
  );
  // With no account in view, every held order counts as here. For orders of accounts A, A and B, a
  // view of A gives 2 here and 1 elsewhere, and no view gives 3 and 0.
  const here = held.filter(({ account }) => !inView || account === inView);
  // Compares by object identity, which works because `here` is filtered from this same array.
  // Copies would put every order in both lists.
  const elsewhere = held.filter((one) => !here.includes(one));
  return (
    <>
      {held.length > 0 && <Held here={here} elsewhere={elsewhere} onKept={onKept} />}
      {data?.armed.some(({ under_old_wishes }) => under_old_wishes) && (
        <p className="settings-held loss" role="status">
          {t(
            "Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu.",
          )}
        </p>
      )}
    </>
  );
}

interface HeldOrder {
  id: number;
  account: string;
}

function Held({ here, elsewhere, onKept }: Record<"here" | "elsewhere", HeldOrder[]> & HeldOrdersProps) {
  const { go } = useApp();
  // Both buttons stay disabled until this is true.
  const armed = useArmed("by itself");
  const namesElsewhere = useNamesElsewhere();
  const namesOf = (orders: HeldOrder[]) => namesElsewhere(orders.map(({ account }) => account));
  const names = namesOf(here);
  return (
    <div className="settings-held" role="status">
      <span>
        {here.length > 0 &&
          t("Menunggu persetujuan Anda: {n} order bersyarat yang dipasang AI sebelum Anda menulis ini.", {
            n: here.length,
          })}{" "}
        {names && `(${names}) `}
        {elsewhere.length > 0 &&
          t("Order bersyarat yang menunggu di akun lain: {n} ({names}).", {
            n: elsewhere.length,
            names: namesOf(elsewhere) ?? "",
          })}
      </span>
      {here.length > 0 && (
        <Button
          small
          disabled={!armed}
          onClick={() => onKept(unlessHeld(() => keepSet(here.map(({ id }) => id))))}
          {...AI_DENY}
          {...SINGLE_PRESS}
        >
          {t("Tetap pasang semua")}
        </Button>
      )}
      <Button small kind="quiet" disabled={!armed} onClick={() => go("otomasi")}>
        {t("Lihat di Otomasi")}
      </Button>
    </div>
  );
}
