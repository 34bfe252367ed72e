import { t } from "../../shared/i18n/t.ts";
import { formatNumber, formatPrice, lotText } from "../base/format.ts";
import { typeName } from "../base/type-name.ts";
import { NumberHeads } from "../base/widgets/number-heads.tsx";
import { gridFigures, type SlipUnits } from "./figures.ts";
import type { SlipLeg, SlipPreview } from "./preview.ts";
import { SlipRows } from "./rows.tsx";

interface SlipGridTableProps {
  preview: SlipPreview & { legs: SlipLeg[] };
  units: SlipUnits;
}

/** Every order of a grid, and what they come to together. */
export function SlipGridTable({ preview, units }: SlipGridTableProps) {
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
            {preview.legs.map(({ n, type, price, volume, sl, tp }) => (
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
      <SlipRows rows={gridFigures(preview, units)} />
      <p className="muted">
        {t(
          "Order dikirim satu per satu. Kalau satu ditolak broker, sisanya tetap dikirim dan hasilnya ditulis per baris.",
        )}
      </p>
    </>
  );
}
