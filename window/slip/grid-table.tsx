/*
 * Lays out the legs of a grid as a table, one row for each, with a note below that orders are sent
 * one at a time and that a refusal doesn't stop the rest. It holds no state and fetches nothing:
 * rows follow the order of `legs`, and `units.digits` sets the decimals of price, SL and TP alike.
 */
import { t } from "../../shared/i18n/t.ts";
import { formatNumber, formatPrice, lotText } from "../base/format.ts";
import { typeName } from "../base/type-name.ts";
import { NumberHeads } from "../base/widgets/number-heads.tsx";
import type { SlipUnits } from "./figures.ts";
import type { SlipLeg } from "./preview.ts";

interface SlipGridTableProps {
  /**
   * Each `n` is both the number shown and the React key, so it must be unique within the list.
   */
  legs: readonly SlipLeg[];
  units: SlipUnits;
}

/** Every order of a grid. */
export function SlipGridTable({ legs, units }: SlipGridTableProps) {
  // A market leg shows a word in place of its price. A missing SL or TP goes to `formatPrice` as
  // 0.
  return (
    <>
      <div className="slip-grid">
        <table>
          <thead>
            <tr>
              <th>#</th>
              <th>{t("Jenis")}</th>
              <NumberHeads names={[t("Harga"), "Lot", "SL", "TP"]} />
            </tr>
          </thead>
          <tbody>
            {legs.map(({ n, type, price, volume, sl, tp }) => (
              <tr key={n}>
                <td className="muted">{n}</td>
                <td>{typeName(type)}</td>
                <td className="num">{type === "market" ? t("pasar") : formatNumber(price, units.digits)}</td>
                <td className="num">{lotText(volume)}</td>
                <td className="num">{formatPrice(sl ?? 0, units.digits)}</td>
                <td className="num">{formatPrice(tp ?? 0, units.digits)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="muted">
        {t(
          "Order dikirim satu per satu. Kalau satu ditolak broker, sisanya tetap dikirim dan hasilnya ditulis per baris.",
        )}
      </p>
    </>
  );
}
