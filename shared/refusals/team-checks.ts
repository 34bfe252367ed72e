/*
 * Words the findings of the checks on a team's plan, such as its lot, the loss limit, the trading
 * hours and the news. The figures arrive worked out, and the texts only lay them out; the one
 * place that compares amounts is check_loss_left, to choose its wording. Function texts for the
 * model print plain numbers, while those for users pass amounts through `money` and lots through
 * `number`. `trades` and `parts` serve both readers by taking that formatter as an argument. No
 * state is shared, so an entry can be changed without touching the others.
 */
import { money, number, wording } from "./wording.ts";

/**
 * One line of check_positions. `symbol` may be left out, and the line then starts with the type.
 */
export interface HeldTrade {
  symbol?: string;
  type: string;
  volume: number;
}

/**
 * `volume` becomes text before the filter runs, so a volume of 0 stays as "0" and only an absent
 * or empty part is dropped. EURUSD buy 0.1 and a sell of 0.2 without a symbol give "EURUSD buy
 * 0.1, sell 0.2". An empty list gives an empty text, not the word for none.
 */
const trades = (list: readonly HeldTrade[], plain: (value: number) => string) =>
  list.map(({ symbol, type, volume }) => [symbol, type, plain(volume)].filter(Boolean).join(" ")).join(", ");
/**
 * `plain` goes straight to map, which also passes the index and the array, so a formatter used
 * here must not read a second argument. [0.05, 0.03] gives "0.05 + 0.03".
 */
const parts = (split: readonly number[], plain: (value: number) => string) => split.map(plain).join(" + ");

/** What the program found of a team's plan. Each is read beside the name of its check, so none is a whole sentence. */
export const TEAM_CHECK_REASONS = {
  check_paused: wording({
    ai: "trading by AI is paused",
    id: "trading oleh AI sedang dijeda",
    en: "trading by AI is paused",
  }),
  check_not_paused: wording({ ai: "not paused", id: "tidak dijeda", en: "not paused" }),
  check_unlimited: wording({ ai: "no limit", id: "tanpa batas", en: "no limit" }),
  check_untold: wording({ ai: "cannot be worked out", id: "tidak bisa dihitung", en: "can't be worked out" }),
  check_none: wording({ ai: "none", id: "tidak ada", en: "none" }),
  // The day's profit may be lost on top of the limit.
  check_loss_left: wording<{ left: number; limit: number }>({
    // More can be left than the limit itself, because a profit made today may be lost first. With
    // a limit of 100 and 130 left it reads "130 USD: the limit of 100 and the day's profit"; with
    // 60 left, "60 USD of 100". Exactly 100 left takes the short form, as there is no profit to
    // explain.
    ai: ({ left, limit }) =>
      left > limit ? `${left} USD: the limit of ${limit} and the day's profit` : `${left} USD of ${limit}`,
    // Makes the same choice as `ai`, on the raw numbers and before `money` formats them, since
    // formatted text could not be compared by size.
    id: ({ left, limit }) =>
      left > limit
        ? `${money(left)} USD: batas ${money(limit)} ditambah untung hari ini`
        : `${money(left)} USD dari ${money(limit)}`,
    en: ({ left, limit }) =>
      left > limit
        ? `${money(left)} USD: your limit of ${money(limit)} plus today's profit`
        : `${money(left)} USD of ${money(limit)}`,
  }),
  check_loss_left_at_stops: wording<{ left: number; limit: number }>({
    ai: "{left} USD with the stops of the open positions and pending orders hit; the limit is {limit}",
    id: "{left} USD kalau SL posisi dan order pending yang lain kena; batasnya {limit} USD",
    en: "{left} USD if the stops of your other positions and pending orders are hit; the limit is {limit} USD",
  }),
  check_room_left: wording<{ left: number; n: number }>({
    ai: "{left} left, {n} needed",
    id: "{left} tersisa, butuh {n}",
    en: "{left} left, {n} needed",
  }),
  check_symbols: wording<{ allowed: readonly string[] }>({
    ai: "only {allowed}",
    id: "hanya {allowed}",
    en: "only {allowed}",
  }),
  check_hours: wording<{ hours: string }>({
    ai: "{hours} WIB",
    // Indonesian writes clock times with a dot, so "08:00-16:00" becomes "08.00-16.00". replaceAll
    // is needed because a range holds more than one colon.
    id: ({ hours }) => `${hours.replaceAll(":", ".")} WIB`,
    en: "{hours} WIB",
  }),
  check_outside_hours: wording<{ hours: string }>({
    ai: "now is outside {hours} WIB",
    // Needs the same change of colons as check_hours; without it the two checks would show the
    // same hours in two styles.
    id: ({ hours }) => `sekarang di luar ${hours.replaceAll(":", ".")} WIB`,
    en: "now is outside {hours} WIB",
  }),
  check_lot: wording<{ lot: number; loss: number; currency: string }>({
    ai: "{lot} lot, loss at the stop {loss} {currency}",
    id: "{lot} lot, rugi di SL {loss} {currency}",
    en: "{lot} lot, loss at the stop {loss} {currency}",
  }),
  check_lot_split: wording<{ lot: number; split: readonly number[]; loss: number; currency: string }>({
    // The number of targets is the length of `split`, while `lot` is passed on its own and not
    // added up here, so the caller has to keep the two in agreement. A lot of 0.08 split as [0.05,
    // 0.03] with a loss of 40 USD reads "0.08 lot in total for 2 targets (0.05 + 0.03), loss at
    // the stop 40 USD".
    ai: ({ lot, split, loss, currency }) =>
      `${lot} lot in total for ${split.length} targets (${parts(split, String)}), loss at the stop ${loss} ${currency}`,
    // Total and parts both go through `number`, so the reader can add up the parts in the same
    // notation. The loss is an amount of money and goes through `money`; its currency comes with
    // the facts and is not taken to be USD.
    id: ({ lot, split, loss, currency }) =>
      `${number(lot)} lot total untuk ${split.length} target (${parts(split, number)}), rugi di SL ${money(loss)} ${currency}`,
    en: ({ lot, split, loss, currency }) =>
      `${number(lot)} lot in total for ${split.length} targets (${parts(split, number)}), loss at the stop ${money(loss)} ${currency}`,
  }),
  // These three follow the lot.
  check_lot_held_by_lots: wording<{ most: number; planned: number }>({
    ai: "the plan's risk would buy {planned} lot; the user's limit of {most} lot per order holds it down",
    id: "(risiko rencana: {planned} lot; ditahan batas lot per order, {most})",
    en: "(the plan's risk would buy {planned} lot; held down by your limit on the lot per order, {most})",
  }),
  check_lot_held_by_risk: wording<{ most: number; planned: number }>({
    ai: "the plan's risk would buy {planned} lot; the user's limit on the risk of one order, {most} USD, holds it down",
    id: "(risiko rencana: {planned} lot; ditahan batas risiko per order, {most} USD)",
    en: "(the plan's risk would buy {planned} lot; held down by your limit on the risk of one order, {most} USD)",
  }),
  check_lot_held_by_day: wording<{ most: number; planned: number }>({
    ai: "the plan's risk would buy {planned} lot; what is left of the day's loss limit, {most} USD, holds it down",
    id: "(risiko rencana: {planned} lot; ditahan sisa batas rugi harian, {most} USD)",
    en: "(the plan's risk would buy {planned} lot; held down by what is left of today's loss limit, {most} USD)",
  }),
  check_lot_day: wording<{ left: number; n: number; need: number }>({
    ai: "only {left} USD of the day's loss limit is left: too little for {need} lot, the least that {n} target(s) take. A new day begins at the broker's midnight",
    id: "sisa batas rugi harian {left} USD, kurang untuk {need} lot ({n} target). Tunggu hari baru menurut jam broker",
    // A function for the plural alone: n = 1 gives "1 target" and n = 3 gives "3 targets". The
    // Indonesian noun doesn't change and the model's text says "target(s)", so those two stay
    // templates. As a function it returns finished text and has to call `money` and `number`
    // itself.
    en: ({ left, n, need }) =>
      `only ${money(left)} USD of today's loss limit is left, too little for ${number(need)} lot (${n} target${n === 1 ? "" : "s"}). Wait for the new day by the broker's clock`,
  }),
  check_lot_day_at_stops: wording<{ left: number; n: number; need: number }>({
    ai: "with the stops of the open positions and pending orders hit, only {left} USD of the day's loss limit is left: too little for {need} lot, the least that {n} target(s) take",
    id: "kalau SL posisi dan order pending yang lain kena, sisa batas rugi harian {left} USD, kurang untuk {need} lot ({n} target)",
    // Differs from check_lot_day in what `left` stands for: the amount that remains once the stops
    // of the other positions and pending orders are hit. It does not advise waiting for a new day.
    en: ({ left, n, need }) =>
      `if the stops of your other positions and pending orders are hit, only ${money(left)} USD of today's loss limit is left, too little for ${number(need)} lot (${n} target${n === 1 ? "" : "s"})`,
  }),
  check_lot_cap: wording<{ most: number; n: number; need: number }>({
    ai: "the user's limit on the risk of one order, {most} USD, is too little for {need} lot, the least that {n} target(s) take",
    id: "batas risiko per order Anda {most} USD, kurang untuk {need} lot ({n} target)",
    // `most` is the limit on a single order, not what is left of the day, so this one says nothing
    // of waiting: a new day would not change it.
    en: ({ most, n, need }) =>
      `your limit on the risk of one order, ${money(most)} USD, is too little for ${number(need)} lot (${n} target${n === 1 ? "" : "s"})`,
  }),
  check_lot_short: wording<{ risk: number; buys: number; n: number; need: number }>({
    ai: "a risk of {risk}% only buys {buys} lot; {n} target(s) would take at least {need}",
    id: "risiko {risk}% hanya cukup untuk {buys} lot; {n} target butuh minimal {need}",
    // `risk` is a percent and goes through `number`, not `money`. With a risk of 0.5, buys 0.01,
    // need 0.03 and n = 3, it tells that 0.5% only buys 0.01 lot where 3 targets would take at
    // least 0.03.
    en: ({ risk, buys, n, need }) =>
      `a risk of ${number(risk)}% only buys ${number(buys)} lot; ${n} target${n === 1 ? "" : "s"} would take at least ${number(need)}`,
  }),
  check_asked_risk: wording<{ risk: number; asked: number; lot: number }>({
    ai: "the plan risks {risk}%, the user says {asked}%, which buys {lot} lot: the app sends no more than that by itself",
    id: "rencana {risk}%, yang Anda tulis {asked}%",
    en: "the plan risks {risk}%, you wrote {asked}%",
  }),
  check_asked_lot: wording<{ lot: number; asked: number }>({
    ai: "the plan takes {lot} lot, the user says {asked}: the app sends no more than that by itself",
    id: "rencana {lot} lot, yang Anda tulis {asked}",
    en: "the plan takes {lot} lot, you wrote {asked}",
  }),
  check_asked_vague: wording<{ lot: number }>({
    ai: "the user says something of the size that the app can't work out, such as an amount of money: see that {lot} lot is no more than that, or reduce it. The app leaves the order to the user",
    id: "periksa apakah {lot} lot sesuai yang Anda tulis",
    en: "see whether {lot} lot is what you wrote",
  }),
  check_targets: wording<{ n: number; asked: number }>({
    ai: "{n} of {asked} targets used (the nearest)",
    id: "{n} dari {asked} target dipakai (yang terdekat)",
    en: "{n} of {asked} targets used (the nearest)",
  }),
  check_equity_share: wording<{ percent: number; most: number }>({
    ai: "the stop loses {percent}% of the equity: see whether the request names an amount of money, which the plan has taken for a percent. The app sends no more than {most}% by itself",
    id: "rugi di SL {percent}% dari ekuitas",
    en: "the loss at the stop is {percent}% of your equity",
  }),
  check_reward: wording<{ ratio: number }>({ ai: "1 : {ratio}", id: "1 : {ratio}", en: "1 : {ratio}" }),
  check_price_inside: wording<{ price: number }>({
    ai: "{price} is inside the range",
    id: "{price} di dalam rentang",
    en: "{price} is inside the range",
  }),
  check_price_outside: wording<{ price: number; low: number; high: number }>({
    ai: "{price} is outside {low} to {high}",
    id: "{price} di luar {low} sampai {high}",
    en: "{price} is outside {low} to {high}",
  }),
  check_positions: wording<{ list: readonly HeldTrade[] }>({
    // String keeps the volume as the program holds it, so the model can compare it or pass it on
    // without undoing a user's notation.
    ai: ({ list }) => trades(list, String),
    // The same list in the same order as for the model; only the way a volume is written differs.
    id: ({ list }) => trades(list, number),
    en: ({ list }) => trades(list, number),
  }),
  check_news: wording<{ currency: string; event: string; minutes: number }>({
    ai: '{currency} "{event}", in {minutes} min',
    id: "{currency} {event}, {minutes} menit lagi",
    en: "{currency} {event}, in {minutes} min",
  }),
  check_no_calendar: wording({
    ai: "calendar not available, so nobody knows whether there is news",
    id: "kalender tidak tersedia",
    en: "calendar not available",
  }),
  check_news_unkept: wording<{ pause: number }>({
    ai: "calendar not available, so the user's pause of {pause} min around news is not kept",
    id: "kalender tidak tersedia, jadi jeda {pause} menit sekitar berita besar tidak dijaga",
    en: "calendar not available, so the pause of {pause} min around high-impact news is not kept",
  }),
};
