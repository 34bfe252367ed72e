/*
 * Lays out the preview of a trading request: leading figures, then cautions, then the figures that
 * can wait and, for a preview with `legs`, their table. One builder makes all rows in a single
 * list, which is split by `below`, so order within each part is the builder's. The cautions come
 * from fields of the preview, from comparing it with `before`, and from components that get the
 * preview and account. `hasResult` and `left` decide which of them still apply once something has
 * been sent.
 */
import { t } from "../../shared/i18n/t.ts";
import { useTradingBlock } from "../account/terminal-block.tsx";
import { formatNumber } from "../base/format.ts";
import { bulkFigures, gridFigures, orderFigures, type SlipUnits } from "./figures.ts";
import { SlipGridRest } from "./grid-rest.tsx";
import { SlipGridTable } from "./grid-table.tsx";
import { levelChangeText } from "./levels.ts";
import { SlipMovedPrice } from "./moved-price.tsx";
import { SlipNews } from "./news.tsx";
import { SlipPassedOrders } from "./passed-orders.tsx";
import { newOrderSymbol, type SlipPreview } from "./preview.ts";
import { slipRemarks } from "./remarks.ts";
import { SlipRows } from "./rows.tsx";
import { SlipStillWaiting } from "./still-waiting.tsx";
import { type LevelsBefore, undoneMoves } from "./undone-moves.ts";
import { SlipWiderSpread } from "./wider-spread.tsx";

interface SlipDetailsProps {
  preview: SlipPreview;
  units: SlipUnits;
  account: string | undefined;
  before: LevelsBefore | undefined;
  /**
   * Not the same as `preview.overtaken`, which lists levels: this flag concerns another request
   * sent since, and shows its caution only where `newOrderSymbol` finds a symbol.
   */
  isOvertaken: boolean;
  /** What came of it stands below. */
  hasResult: boolean;
  /** How many of its orders may have left. */
  left: number;
  /**
   * Handed on to `SlipMovedPrice` alone, so nothing calls it from here unless `left` is 0.
   */
  onPrice(price: number): void;
}

/** What a preview comes to, then what speaks against it. The rest of its figures may have to be scrolled to. */
export function SlipDetails({
  preview,
  units,
  account,
  before,
  isOvertaken,
  hasResult,
  left,
  onPrice,
}: SlipDetailsProps) {
  // `overtaken` gets an empty list because it is searched and mapped without a check. `passed`
  // gets no default, since its caution is tested against undefined and a number of 0 would count
  // as a price.
  const { legs, grid_action, bulk_action, overtaken = [], passed } = preview;
  // A level in `overtaken` is told that its change can no longer be sent, so it must not also be
  // told that the change undoes another. With `sl` overtaken and both `sl` and `tp` undone, only
  // `tp` stays here.
  const undone = undoneMoves(preview, before).filter(({ name }) => !overtaken.some((one) => one.name === name));
  // Each remark is also its own React key in the list below, so two equal texts would clash.
  const told = slipRemarks(preview, hasResult);
  // The second argument is true only before any result and while no order may have left; `left` of
  // 1 already turns it false.
  const block = useTradingBlock(account, !hasResult && left === 0);
  // Fills the placeholders of both the overtaken and the undone sentence. A level with a new name
  // needs an entry in this table, or `what` is undefined.
  const moveFacts = ({ name, from, to }: (typeof overtaken)[number]) => ({
    what: { price: t("Harga order"), sl: "Stop loss", tp: "Take profit" }[name],
    change: levelChangeText({ from, to }, units.digits),
  });
  // `legs` is tested first, so a preview that has them gets the grid's figures even with an action
  // set. An action on a grid or on many, without legs, goes to `bulkFigures`, and whatever remains
  // is treated as one order, change or close.
  const figuresOf = legs ? gridFigures : grid_action || bulk_action ? bulkFigures : orderFigures;
  const figures = figuresOf(preview, units);
  return (
    <>
      <SlipRows rows={figures.filter((row) => !row.below)} />
      <div className="slip-cautions">
        {block && (
          <p className="slip-caution" role="status">
            {block}
          </p>
        )}
        {bulk_action === "clear_sl" && (
          <p className="slip-caution">{t("Tanpa SL, rugi posisi dan order ini tidak terbatas.")}</p>
        )}
        {isOvertaken && newOrderSymbol(preview) && (
          <p className="slip-caution">
            {t(
              "Disiapkan sebelum permintaan yang baru saja terkirim. Margin dan jumlah entry di sini belum menghitungnya.",
            )}
          </p>
        )}
        {overtaken.map((move) => (
          <p key={move.name} className="slip-caution" role="status">
            {t(
              "{what} sementara itu sudah diubah di tempat lain: {change}. Perubahan ini tidak bisa dikirim lagi; siapkan lagi kalau tetap diinginkan.",
              moveFacts(move),
            )}
          </p>
        ))}
        {undone.map((move) => (
          <p key={move.name} className="slip-caution" role="status">
            {t(
              "{what} sementara itu sudah diubah di tempat lain: {change}. Perubahan Anda ini membatalkannya.",
              moveFacts(move),
            )}
          </p>
        ))}
        {passed !== undefined && (
          <p className="slip-caution" role="status">
            {t("Harga sudah melewati {price}. Broker akan menolak perubahan ini.", {
              price: formatNumber(passed, units.digits),
            })}
          </p>
        )}
        <SlipStillWaiting preview={preview} cancels={preview.steps} account={account} />
        <SlipGridRest preview={preview} account={account} />
        <SlipPassedOrders preview={preview} left={left} account={account} />
        {left === 0 && (
          <>
            <SlipMovedPrice preview={preview} units={units} account={account} onPrice={onPrice} />
            <SlipWiderSpread preview={preview} units={units} account={account} />
          </>
        )}
        <SlipNews symbol={newOrderSymbol(preview)} account={account} />
        {told.length > 0 && (
          <ul className="slip-caution">
            {told.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
      </div>
      <SlipRows rows={figures.filter((row) => row.below)} />
      {legs && <SlipGridTable {...{ legs, units }} />}
    </>
  );
}
