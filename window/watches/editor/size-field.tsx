/*
 * Renders the size of each entry, as a fixed lot or a percentage of equity, and warns where the
 * account's lot limit gets in its way. The size is part of the form, while the steps of raising
 * the limit are local state of the notice. A raise takes two presses for the same number, then the
 * PIN, then the save, and the parent hears the result through onLimit or onError.
 */
import { useEffect, useState } from "react";
import type { WatchBoardData } from "../../../shared/desks.ts";
import { t } from "../../../shared/i18n/t.ts";
import { because, toUser } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import { changeLimit } from "../../account/change-limit.ts";
import { windowApi } from "../../base/api.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { lotText } from "../../base/format.ts";
import { typedNumber } from "../../base/numbers.ts";
import { Button } from "../../base/widgets/button.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { requireRiskPin } from "../../pin/state.ts";
import { exceeds } from "../lot-limit.ts";
import { type FormProps, sizeFields, sizeOf } from "./form.ts";
import { Group, onEnter } from "./group.tsx";

/**
 * The warning shows only above this: 5 gives none, 6 does.
 */
const HIGH_RISK_PERCENT = 5;

export interface SizeFieldProps extends FormProps {
  board: WatchBoardData;
  /**
   * Called after a raised limit is saved. The notice goes by board.maxLot, so it stays until the
   * parent passes a board with the new limit.
   */
  onLimit(): void;
  /**
   * Gets undefined when a save starts, which clears the last message, and the error if that save
   * fails.
   */
  onError(error: string | undefined): void;
}

export function SizeField(props: SizeFieldProps) {
  const { form, change, board } = props;
  const byRisk = form.sizeMode === "risk";
  const modes = [
    { value: "lot", label: t("Lot tetap") },
    { value: "risk", label: t("Risiko %") },
  ] as const;
  // With manualExits set, only the fixed lot is offered. Pressing the mode that is already chosen
  // does nothing; otherwise sizeFields would replace the size that was typed.
  return (
    <Group label={t("Ukuran tiap entry")}>
      <div className="watch-row">
        <SegmentedChoice
          label={t("Ukuran tiap entry")}
          value={form.sizeMode}
          options={form.manualExits ? [modes[0]] : modes}
          onChange={(mode) => mode !== form.sizeMode && change(sizeFields(mode, board.sizing))}
        />
        <input
          className="watch-number"
          aria-label={t(byRisk ? "Persen ekuitas" : "Lot")}
          inputMode="decimal"
          value={form.size}
          onChange={(event) => change({ size: event.target.value })}
        />
      </div>
      {board.maxLot !== null && <LimitNotice {...props} maxLot={board.maxLot} />}
      {byRisk && sizeOf(form) > HIGH_RISK_PERCENT && (
        <p className="watch-warning">
          {t("Di atas 5%: beberapa stop loss berturut-turut bisa menghabiskan sebagian besar akun.")}
        </p>
      )}
      <p className="watch-small">
        {byRisk
          ? t(
              "Lot dihitung agar rugi di stop loss sebesar persen ini dari ekuitas (0,01 sampai 99). Paling kecil lot terkecil simbol, jadi risiko sebenarnya bisa lebih besar: kalau lebih dari dua kali persen ini, pantauan bertanya dulu. Tidak melebihi batas lot akun.",
            )
          : t("Lot yang sama di setiap entry, dan tidak melebihi batas lot akun.")}
      </p>
    </Group>
  );
}

/** The largest of the symbols' smallest lots; 0 while none is known. */
function useSmallestLot(symbols: readonly string[]): number {
  // The lot is stored with the array it was asked for, so an answer for an earlier selection can
  // be told apart.
  const [known, setKnown] = useState({ symbols, lot: 0 });
  useEffect(() => {
    let wanted = true;
    const asked = symbols.map(async (symbol) => {
      const answer = await callTool("get_symbol_info", { symbol }).catch(failed);
      return answer.ok ? answer.data.volume_min : 0;
    });
    // A symbol that can't be read counts as 0 and doesn't spoil the rest: 0.01, 0.1 and a failure
    // give 0.1. The extra 0 keeps Math.max from returning -Infinity when there are no symbols.
    void Promise.all(asked).then((lots) => wanted && setKnown({ symbols, lot: Math.max(0, ...lots) }));
    return () => {
      wanted = false;
    };
  }, [symbols]);
  // Compares identity, not contents: right after a change the old lot is already ignored. The form
  // must keep the same array while its symbols stay the same, or each render would ask again.
  return known.symbols === symbols ? known.lot : 0;
}

/** Where the account's lot limit would undo the chosen size, says so and offers to raise it. */
function LimitNotice({ form, board, maxLot, onLimit, onError }: SizeFieldProps & { maxLot: number }) {
  const [raising, setRaising] = useState(false);
  /** The limit that its user was asked about: it stays, and holds for every order, whatever becomes of the watch. */
  const [asked, setAsked] = useState<number>();
  const [typed, setTyped] = useState("");
  const smallest = useSmallestLot(form.symbols);
  const max = lotText(maxLot);
  // In lot mode the wanted limit is the size itself; in risk mode it is typed into the notice's
  // own input, where text without a number counts as 0.
  const wanted = form.sizeMode === "lot" ? sizeOf(form) : (typedNumber(typed) ?? 0);
  const canRaise = !raising && exceeds(wanted, maxLot);

  async function raise() {
    if (!canRaise) return;
    // The first press only stores the number and shows the question. If 0.5 was asked about and
    // the number is now 0.6, the next press asks again for 0.6.
    if (asked !== wanted) return setAsked(wanted);
    if (!(await requireRiskPin())) return;
    onError(undefined);
    setRaising(true);
    // wanted comes from the render in which the button was pressed, so an edit made during the PIN
    // step doesn't change what is saved. The catch turns a throw into a failed answer, so raising
    // is cleared either way.
    const answer = await changeLimit(windowApi, board.account, "max_lot_per_order", () => wanted, true).catch(failed);
    setRaising(false);
    if (answer.ok) onLimit();
    else onError(answer.error);
  }

  // While the smallest lot is unknown it is 0, and this message stays away.
  const noOrder = exceeds(smallest, maxLot)
    ? toUser(because("lot_limit_below_least", { most: maxLot, least: smallest }))
    : undefined;
  const isAsked = canRaise && asked === wanted;
  const question = isAsked && (
    <p role="status">
      {t("Batas {lot} lot berlaku untuk semua order di akun ini, juga kalau pantauan ini tidak jadi disimpan.", {
        lot: lotText(wanted),
      })}
    </p>
  );
  if (form.sizeMode === "lot") {
    if (!exceeds(wanted, maxLot)) return null;
    const lot = lotText(wanted);
    return (
      <div className="watch-warning watch-row">
        <p>{noOrder ?? t("Batas lot akun {max}: order akan dikirim {max} lot, bukan {lot}.", { max, lot })}</p>
        {question}
        <Button small disabled={!canRaise} onClick={raise} {...SINGLE_PRESS}>
          {isAsked ? t("Ya, naikkan") : t("Naikkan batas ke {lot}", { lot })}
        </Button>
      </div>
    );
  }
  // A risk size has no lot to compare beforehand, so the notice shows only if the limit leaves no
  // room above the smallest lot: with 0.01 as smallest, a limit of 0.01 shows it and 0.1 doesn't.
  if (exceeds(maxLot, smallest)) return null;
  return (
    <div className="watch-warning watch-row">
      <p>
        {noOrder ??
          t(
            "Dengan batas lot akun {max}, setiap entry paling besar {max} lot. Menaikkannya hanya berguna kalau persen ini cukup untuk lot yang lebih besar.",
            { max },
          )}
      </p>
      <input
        className="watch-number"
        aria-label={t("Batas lot baru")}
        placeholder={t("Batas baru")}
        inputMode="decimal"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={onEnter(() => void raise())}
      />
      {question}
      <Button disabled={!canRaise} onClick={raise} {...SINGLE_PRESS}>
        {isAsked ? t("Ya, naikkan") : t("Naikkan batas")}
      </Button>
    </div>
  );
}
