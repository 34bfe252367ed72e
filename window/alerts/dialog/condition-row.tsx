/*
 * Renders one condition of an alert: what is watched, the kind of comparison, and the fields that
 * this kind needs. It keeps no state of its own. The row holds its figures as typed text, and each
 * change goes out as a patch through `set`, to come back as new props. Which fields appear is
 * decided by the kind first, then by the source, then by whether a drawn line gives the level.
 */
import type { KeyboardEvent } from "react";
import { ALERT_OPS } from "../../../shared/app-alerts.ts";
import { t } from "../../../shared/i18n/t.ts";
import { selectText } from "../../base/state/stray-keys.ts";
import { Select } from "../../base/widgets/select.tsx";
import { isChannelOp, isMoveOp, STATE_ALERT_OPS } from "../records.ts";
import { conditionText, lineText, sourceText } from "../texts.ts";
import { opLabel } from "../words.ts";
import type { AlertChoices } from "./draft.ts";
import {
  type ConditionRowForm,
  followedLine,
  levelText,
  mayFollowLine,
  PRICE,
  rowDigits,
  typedLevel,
} from "./row-form.ts";

interface RowProps {
  row: ConditionRowForm;
  set(patch: Partial<ConditionRowForm>): void;
  choices: AlertChoices;
  /** A further condition, which must hold beside the main one. The main one has the focus first. */
  extra?: boolean;
}

interface LevelProps extends RowProps {
  field: "price" | "price2";
  label: string;
  placeholder?: string;
}

/**
 * Other keys find nothing here, so they reach the field as ordinary typing.
 */
const STEPS: Partial<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1 };

/** A text field, because the browser's number field drops a decimal comma in English; the arrows still step it. */
function Level({ row, set, choices, extra, field, label, placeholder }: LevelProps) {
  const step = (event: KeyboardEvent) => {
    const direction = STEPS[event.key];
    if (!direction) return;
    // Otherwise the arrow would also move the caret to an end of the text.
    event.preventDefault();
    // One step is one unit of the last decimal: with 2 digits, ArrowUp takes 2000 to 2000.01.
    const digits = rowDigits(row, choices);
    const next = typedLevel(row[field], row, choices) + direction * 10 ** -digits;
    // A price has to stay above zero, while a study's value may go below it. NaN fails both tests,
    // so a text that can't be read is left as typed.
    if (row.src === PRICE ? next > 0 : !Number.isNaN(next)) set({ [field]: levelText(next, digits) });
  };
  return (
    <input
      inputMode="decimal"
      autoComplete="off"
      aria-label={label}
      placeholder={placeholder}
      data-autofocus={!extra || undefined}
      value={row[field]}
      onChange={(event) => set({ [field]: event.target.value })}
      onFocus={selectText}
      onKeyDown={step}
    />
  );
}

function Levels(props: RowProps) {
  const { row, set, choices } = props;
  if (isChannelOp(row.op)) {
    return (
      <>
        <Level {...props} field="price2" label={t("Batas bawah kanal")} placeholder={t("Batas bawah")} />
        –
        <Level {...props} field="price" label={t("Batas atas kanal")} placeholder={t("Batas atas")} />
      </>
    );
  }
  // Comes before the question of the source, because `price` means a distance here, whatever is
  // watched.
  if (isMoveOp(row.op)) {
    return (
      <>
        <Level {...props} field="price" label={t("Jarak gerakan")} placeholder={t("Jarak")} />
        <span>{t("dalam")}</span>
        <input
          className="al-bars"
          inputMode="numeric"
          aria-label={t("Jumlah bar")}
          value={row.bars}
          onChange={(event) => set({ bars: event.target.value })}
        />
        <span>{t("bar {tf}", { tf: choices.tf })}</span>
      </>
    );
  }
  if (row.src !== PRICE) return <Level {...props} field="price" label={t("Nilai alert")} placeholder={t("Nilai")} />;
  // A line that the chart has lost stays in the list, marked as deleted, so that a row that
  // follows it still has an option to show.
  const lines = choices.lines.map((line) => ({
    value: line.drawing,
    label: line.gone ? `${lineText(line)} (${t("sudah dihapus")})` : lineText(line),
  }));
  // Once the row follows a line, the line gives the level and the price field goes.
  return (
    <>
      {mayFollowLine(row) && lines.length > 0 && (
        <Select
          label={t("Level alert")}
          value={row.line}
          options={[{ value: PRICE, label: t("Harga tertentu") }, ...lines]}
          onChange={(line) => set({ line })}
        />
      )}
      {!followedLine(row, choices) && <Level {...props} field="price" label={t("Harga alert")} />}
    </>
  );
}

export function AlertConditionRow(props: RowProps) {
  const { row, set, choices, extra } = props;
  const { symbol, digits, sources } = choices;
  // An event is chosen in its study's settings; here it is only shown.
  if (row.op === "event" && row.stored) return <p className="al-fixed">{conditionText(row.stored, symbol, digits)}</p>;

  // A source is chosen by its place in `sources`, so a row keeps its meaning only while that order
  // stays. PRICE stands for no source.
  const price = t("Harga {symbol}", { symbol });
  return (
    <div className="al-condition">
      {sources.length === 0 ? (
        <p className="al-fixed">{price}</p>
      ) : (
        <Select
          label={t("Yang dipantau")}
          value={row.src}
          options={[
            { value: PRICE, label: price },
            ...sources.map((source, value) => ({ value, label: sourceText(source) })),
          ]}
          onChange={(src) => set({ src, price: src === PRICE ? row.price : "", price2: "" })}
        />
      )}
      <Select
        label={t("Jenis kondisi")}
        value={row.op}
        options={(extra ? STATE_ALERT_OPS : ALERT_OPS).map((op) => ({ value: op, label: opLabel(op) }))}
        onChange={(op) => set({ op })}
      />
      <div className="al-levels">
        <Levels {...props} />
      </div>
    </div>
  );
}
