/*
 * Draws one position or one pending order as a card: symbol and side, a main figure, one button,
 * and a line of chips for the levels. `managed` decides in both cards whether anything can be
 * changed; without it the button gives way to ViewOnly and the chips become plain text. Clicks go
 * out through `actions` and the attributes from row-parts, and the cards keep no state. Both are
 * memoised, so a card is redrawn only when one of its props changes.
 */
import { memo, type ReactNode } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Amount, SideLabel, UsdNote } from "../../account/figures.tsx";
import { countRender } from "../../base/count-render.ts";
import { formatNumber, formatPrice, formatSigned, lotText, serverTimeText } from "../../base/format.ts";
import { fixedPriceNote, limitPriceNote } from "../../base/limit-price.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { BoltIcon } from "../../closing/bolt-icon.tsx";
import { isBuyOrder, swapText } from "../../closing/position-rules.ts";
import { AutoStopMark } from "../auto-stop.tsx";
import { FLOAT_LEVEL_NAMES } from "../float-levels.ts";
import { levelResultOf } from "./figures.ts";
import type { OrderRowProps, PositionRowProps } from "./props.ts";
import { cancelAttributes, closeAttributes, estimateNote, RowSymbol, rowAttributes, ViewOnly } from "./row-parts.tsx";
import "./cards.css";

/** An amount with its currency that is longer is written smaller. */
const LONG_AMOUNT = 14;

/** `level` tells how large its floating result is against the balance, from 0 to 4. */
export const PositionCard = memo(function PositionCard(props: PositionRowProps & { level: number }) {
  const { position, digits, currency, managed, closed, instant, level } = props;
  const { symbol, type, volume, price_open, profit, countedSwap } = position;
  // Inside the memo, so redraws that were skipped aren't counted. Both kinds of card count under
  // the same name.
  countRender("row");
  // Level 0 has no name and gives no text. The names start at index 0, so level 1 takes the first
  // and level 4 the fourth.
  const size =
    level > 0
      ? t(profit > 0 ? "Floating profit {level}" : "Floating loss {level}", { level: t(FLOAT_LEVEL_NAMES[level - 1]) })
      : undefined;
  // A closed position keeps its card, but `inert` takes it out of reach of clicks and the
  // keyboard. A profit of exactly 0 gets the tone of a loss. The length is measured on the text
  // with its currency: 14 characters stay large, 15 are written smaller.
  return (
    <li className="entry-card" inert={closed} {...rowAttributes(position, props, size)}>
      <div data-level={level} data-tone={profit > 0 ? "gain" : "loss"}>
        <span className="entry-card-meter" />
        <p className="entry-card-head">
          <RowSymbol symbol={symbol} row={props} /> <SideLabel side={type} /> {lotText(volume)}
        </p>
        <p className="entry-card-second muted">@ {formatNumber(price_open, digits)}</p>
        <p
          className="entry-card-figure"
          data-long={`${formatSigned(profit)} ${currency}`.length > LONG_AMOUNT}
          title={swapText(countedSwap, currency)}
        >
          <Amount value={profit} currency={currency} />
          <UsdNote value={profit} signed />
        </p>
        {managed ? (
          <Button small className="entry-card-action" {...closeAttributes(props)}>
            <Icon name="t-no" size={14} />
            {instant && <BoltIcon />}
          </Button>
        ) : (
          <ViewOnly />
        )}
        <p className="entry-card-levels">
          <PositionLevel level="sl" row={props} />
          <AutoStopMark position={position} digits={digits} />
          <PositionLevel level="tp" row={props} />
        </p>
      </div>
    </li>
  );
});

function Chip({ title, onEdit, children }: { title?: string; onEdit?: () => void; children: ReactNode }) {
  // Without a handler it is a span, so the keyboard doesn't stop at a chip that does nothing. The
  // `type` is set only on the button.
  const Element = onEdit ? "button" : "span";
  return (
    <Element type={onEdit && "button"} className="level-chip" title={title} onClick={onEdit}>
      {children}
    </Element>
  );
}

/**
 * `level` is at once the field read from the position and the one that `onEdit` is told to open.
 */
function PositionLevel({ level, row }: { level: "sl" | "tp"; row: PositionRowProps }) {
  const { position, digits, worth, currency, managed, actions } = row;
  const what = level.toUpperCase();
  // This one value decides both whether the chip is a button and whether its title speaks of
  // setting or changing.
  const onEdit = managed ? () => actions.onEdit(position, digits, level) : undefined;
  // Written as a negation so that a missing level is caught along with 0, which MT5 uses for
  // "none".
  if (!(position[level] > 0)) {
    // Only a missing SL is marked as a warning, because without it the loss has no limit. A
    // missing TP is merely muted.
    return (
      <Chip title={onEdit && t("Pasang {what}", { what })} onEdit={onEdit}>
        <span className={level === "sl" ? "warn" : "muted"}>{t(level === "sl" ? "tanpa SL" : "tanpa TP")}</span>
      </Chip>
    );
  }
  // Undefined when the result can't be worked out; the chip then shows the level alone, and its
  // title leaves out the estimate.
  const result = levelResultOf(position, position[level], worth, currency);
  // Either sentence may be absent. The gaps are filtered out before joining, and if nothing is
  // left the chip gets no title instead of an empty one.
  const sentences = [
    onEdit && t("Ubah {what}", { what }),
    result !== undefined &&
      `${t(level === "sl" ? "Hasil jika SL kena" : "Hasil jika TP kena")}: ${formatSigned(result)} ${currency}. ${estimateNote(position)}`,
  ];
  return (
    <Chip title={sentences.filter(Boolean).join(". ") || undefined} onEdit={onEdit}>
      <span className="muted">{what}</span> {formatNumber(position[level], digits)}{" "}
      {result !== undefined && <Amount value={result} />}
    </Chip>
  );
}

export const OrderCard = memo(function OrderCard(props: OrderRowProps) {
  const { order, digits, managed, now, actions } = props;
  const { symbol, type, volume, price_open, limit_price, time_expiration } = order;
  countRender("row");
  // Drawn in this order. `as const` keeps the names literal, so `onEdit` receives exactly "price",
  // "sl" or "tp".
  const levels = [
    ["price", "@", price_open],
    ["sl", "SL", order.sl],
    ["tp", "TP", order.tp],
  ] as const;
  // The type loses its side, which SideLabel already shows: BUY_STOP_LIMIT becomes "STOP LIMIT".
  // The figure is the distance from `now` to the order's price, so 1.1050 against 1.1000 gives
  // +0.0050, and an order below the price gives a minus.
  return (
    <li className="entry-card" {...rowAttributes(order, props)}>
      <div data-tone={isBuyOrder(order) ? "gain" : "loss"}>
        <span className="entry-card-waiting" />
        <p className="entry-card-head">
          <RowSymbol symbol={symbol} row={props} /> <SideLabel side={isBuyOrder(order) ? "BUY" : "SELL"} />{" "}
          <small className="muted">{type.replace(/^(BUY|SELL)_/, "").replaceAll("_", " ")}</small> {lotText(volume)}
        </p>
        {time_expiration && time_expiration !== "GTC" && (
          <p className="entry-card-second muted">{t("s.d. {time}", { time: serverTimeText(time_expiration) })}</p>
        )}
        <p className="entry-card-figure" data-long>
          {formatSigned(now === undefined ? undefined : price_open - now, digits)}
          <small className="muted">{t("dari harga")}</small>
        </p>
        {managed ? (
          <Button small className="entry-card-action" {...cancelAttributes(order, props)}>
            <Icon name="t-no" size={14} />
          </Button>
        ) : (
          <ViewOnly />
        )}
        <p className="entry-card-levels">
          {levels.map(([level, what, value]) => {
            const onEdit = managed ? () => actions.onEdit(order, digits, level) : undefined;
            // A function, so that the text about the price is made only for the price chip. An
            // order with a `limit_price` gets the note on its fixed price instead of the offer to
            // change it.
            const ofPrice = () => (limit_price === undefined ? t("Ubah harga order") : fixedPriceNote());
            // A level of 0 or none is offered to be set, an existing one to be changed.
            const title = level === "price" ? ofPrice() : t(value ? "Ubah {what}" : "Pasang {what}", { what });
            // The title describes an edit, so it is held back along with the handler. The plus
            // stands only where a missing level can be added; otherwise formatPrice gets the value
            // as it is.
            return (
              <Chip key={level} title={onEdit && title} onEdit={onEdit}>
                <span className="muted">{what}</span> {managed && !value ? "+" : formatPrice(value, digits)}
              </Chip>
            );
          })}
          {limit_price !== undefined && <Chip>{limitPriceNote(limit_price, digits)}</Chip>}
        </p>
      </div>
    </li>
  );
});
