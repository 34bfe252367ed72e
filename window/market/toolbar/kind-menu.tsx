/*
 * Lets the user choose the chart kind of the current symbol and, for kinds that pass
 * isPriceChartKind, set their options below the list. Kind and options are stored per symbol, so
 * another symbol brings its own. A typed number goes from the field through Option, which turns 0
 * into null, to KindOptions, which decides whether null may be stored.
 */
import { t } from "../../../shared/i18n/t.ts";
import {
  CHART_KINDS,
  chartKindLabel,
  isPriceChartKind,
  type PriceChartKindId,
} from "../../base/chart/kinds/chart-kinds.ts";
import { decimalsOf, formatNumber } from "../../base/format.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Menu } from "../../base/widgets/menu.tsx";
import { NumberInput } from "../../base/widgets/number-input.tsx";
import { useMarket } from "../context.tsx";
import { useAutomaticBox } from "../plot/use-kind-props.ts";
import { chartKindOf, kindOptionsOf, MOST_BREAK_LINES, MOST_REVERSAL } from "../symbol-prefs.ts";
import { ChartKindIcon } from "./kind-icon.tsx";

interface OptionProps {
  label: string;
  value: number | null;
  /**
   * Also the lowest value that the field takes, and the source of its decimals. A step of exactly
   * 1 makes it a field for whole numbers.
   */
  step: number;
  max?: number;
  placeholder?: string;
  /** Only what the field's own bounds allow, and null for an empty one. */
  onChange(value: number | null): void;
}

/**
 * The field works with numbers and its owner with null: null goes in as 0, and 0 comes back as
 * null. The two can't be confused, because the minimum is the step and so above 0.
 */
function Option({ label, value, onChange, ...bounds }: OptionProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is inside
    <label>
      {label}
      <NumberInput
        {...bounds}
        min={bounds.step}
        int={bounds.step === 1}
        decimals={decimalsOf(bounds.step)}
        empty
        value={value ?? 0}
        onValue={(next) => onChange(next || null)}
      />
    </label>
  );
}

/**
 * The box size moves by the symbol's smallest digit: with 2 digits the step is Number("1e-2"), or
 * 0.01, and with 0 digits it is 1, which allows whole numbers only.
 */
function KindOptions({ kind }: { kind: PriceChartKindId }) {
  const { symbol, digits } = useMarket();
  const automatic = useAutomaticBox();
  const options = kindOptionsOf(symbol);
  // An emptied box size is stored as null, which leaves the size to the chart. Lines and reversal
  // have no such automatic value, so emptying their fields changes nothing in the store.
  const { box, lines, reversal } = options.use();
  const title = t("Setelan jenis chart ini");
  return (
    <fieldset className="mk-kind-options" aria-label={title}>
      <p className="mk-hint">{title}</p>
      {kind === "linebreak" ? (
        <Option
          label={t("Jumlah garis")}
          value={lines}
          step={1}
          max={MOST_BREAK_LINES}
          onChange={(lines) => lines && options.patch({ lines })}
        />
      ) : (
        <Option
          label={t("Ukuran kotak")}
          value={box}
          step={Number(`1e-${digits}`)}
          placeholder={t("Otomatis {box}", { box: formatNumber(automatic, digits) })}
          onChange={(box) => options.patch({ box })}
        />
      )}
      {kind === "pnf" && (
        <Option
          label={t("Pembalikan (kotak)")}
          value={reversal}
          step={1}
          max={MOST_REVERSAL}
          onChange={(reversal) => reversal && options.patch({ reversal })}
        />
      )}
      <p className="mk-hint">
        {kind === "linebreak"
          ? t("Berbalik bila penutupan menembus sebanyak garis ini.")
          : t("Kosongkan untuk mengikuti ATR 14.")}{" "}
        {t("Indikator dihitung dari hasil jenis chart ini.")}
      </p>
    </fieldset>
  );
}

export function KindMenu() {
  // The store of this symbol's kind. It is read by the hook below and written when an item is run.
  const chosen = chartKindOf(useMarket().symbol);
  const kind = chosen.use();
  const label = t("Jenis chart: {kind}", { kind: chartKindLabel(kind) });
  // A separator is set where an item's group differs from that of the one before; the first has
  // none before it, hence the optional access.
  return (
    <Menu
      label={label}
      placement="bottom-start"
      items={CHART_KINDS.map(({ id, label, group, about }, i) => ({
        label,
        tip: about,
        picture: <ChartKindIcon kind={id} />,
        radio: true,
        checked: id === kind,
        sep: group !== CHART_KINDS[i - 1]?.group,
        run: () => chosen.set(id),
      }))}
      foot={isPriceChartKind(kind) && <KindOptions kind={kind} />}
      button={(control) => (
        <IconButton label={label} {...control}>
          <ChartKindIcon kind={kind} />
        </IconButton>
      )}
    />
  );
}
