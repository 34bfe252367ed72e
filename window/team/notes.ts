/*
 * Turns the stored notes of a case into what a reader sees: whose note it is, its tone, and its
 * texts. `noteView` is the entry point; it settles the role and tone and asks `bodyOf` for the
 * words, which depend on the kind of note. Where `bodyOf` returns nothing, the note's stored text
 * is shown as it is. The loose `data` of a note is read through `noteData`, which drops unusable
 * fields one by one. `sentLot` reads the same data for callers that need just the lot.
 */
import { z } from "zod";
import { dealCloseReason } from "../../shared/deal-reason.ts";
import { getLang, t } from "../../shared/i18n/t.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { level, type PositionCloser, positionCloser, type TeamNoteKind, type TeamPlan } from "../../shared/team.ts";
import { lotText } from "../base/format.ts";
import { lacksRule, type ShownCase } from "./cases.ts";
import { type Actor, AUTO_ROLES } from "./roles.ts";
import {
  CONFIDENCE_LABELS,
  levelValues,
  numberText,
  orderText,
  resultValues,
  SEVERITY_LABELS,
  splitText,
} from "./texts.ts";

export type ShownNote = ShownCase["notes"][number];

/** What a note says, in the order in which it is shown. */
interface NoteBody {
  verdict?: string;
  text?: string;
  points?: string[];
  /** Dimmed. */
  aside?: string;
  tags?: string[];
  /** How the lot is shared among the targets. */
  split?: string;
  plan?: TeamPlan;
}

interface NoteView extends NoteBody {
  role: Actor;
  tone: "veto" | "ok" | "warn" | "plain";
  /**
   * Whether the row is tagged as done by the app and not by an AI.
   */
  automatic: boolean;
}

/**
 * A field that is missing or has the wrong type becomes undefined, so one bad value can't fail the
 * parse of the whole note.
 */
const maybe = <T>(schema: z.ZodType<T>) => schema.optional().catch(undefined);

/**
 * One schema for the data of all kinds of notes; each kind fills just some of the fields, and the
 * texts below must cope with the rest being undefined. The parse itself still needs an object,
 * hence the `?? {}` at its callers.
 */
const noteData = z.object({
  objections: maybe(z.array(z.string())),
  severity: maybe(level),
  lot: maybe(z.number()),
  /** The lot that was approved; of an approval, what the plan's risk would buy. */
  was: maybe(z.number()),
  /** The lots that had been sent, where not all of them filled at once. */
  of: maybe(z.number()),
  split: maybe(z.array(z.number())),
  tickets: maybe(z.array(z.number())),
  price: maybe(z.number()),
  profit: maybe(z.number()),
  r: maybe(z.number()),
  sl: maybe(z.number()),
  kind: maybe(z.string()),
  action: maybe(z.string()),
  closers: maybe(z.array(positionCloser)),
});

/**
 * Shows a dash for an unknown number, so a sentence never contains "undefined".
 */
const figure = (value: number | undefined) => (value === undefined ? "–" : numberText(value));

/** Brokers need not keep to the range. */
const isOutside = ({ plan }: ShownCase, price: number): boolean =>
  plan?.order_type === "market" && (price < plan.entry_from || price > plan.entry_to);

/**
 * Picks one sentence by importance: orders that are missing, then a fill outside the entry range,
 * then a smaller lot, and otherwise that all went as planned. Without `was` the lot is compared
 * with itself and so doesn't count as reduced.
 */
function sentText(one: ShownCase, { lot = 0, was = lot, tickets, price }: z.infer<typeof noteData>): string {
  const n = one.plan?.tps.length ?? 0;
  // One order is expected for each target. With three targets and two tickets the text says 2 of
  // 3; without a list of tickets all are taken as sent.
  const m = tickets?.length ?? n;
  const values = { order: orderText(one, lot), ...levelValues(one.plan) };
  if (m < n) {
    return t("Dari rencana yang disetujui hanya {m} dari {n} order yang terkirim: {order}, SL {sl}.", {
      ...values,
      m,
      n,
    });
  }
  if (price !== undefined && isOutside(one, price)) {
    return t(
      "Dikirim aplikasi sesuai rencana yang disetujui, tetapi terisi di {price}, di luar rentang entry: {order}, SL {sl}, TP {tp}.",
      { ...values, price: numberText(price) },
    );
  }
  // Approved 0.10 and sent 0.08 gives the sentence about the reduced lot, with 0.10 as the former
  // one.
  return lot < was
    ? t("Dikirim aplikasi sesuai rencana yang disetujui, tetapi lotnya turun dari {was}: {order}, SL {sl}, TP {tp}.", {
        ...values,
        was: numberText(was),
      })
    : t("Dikirim aplikasi persis sesuai rencana yang disetujui: {order}, SL {sl}, TP {tp}.", values);
}

/**
 * `of` is there when the lots didn't all fill at once, and then the text names both amounts. With
 * `lot` 0.03 and `of` 0.10 it tells that 0.03 of 0.10 was filled.
 */
function filledText({ price, lot, of }: z.infer<typeof noteData>): string {
  const at = { price: figure(price) };
  return of === undefined
    ? t("Entry terisi di {price}.", at)
    : t("{lot} dari {of} lot terisi di {price}.", { ...at, lot: figure(lot), of: figure(of) });
}

const sent = (one: ShownCase, data: z.infer<typeof noteData>): NoteBody => ({
  text: sentText(one, data),
  tags: [t("Otomatis, tanpa AI"), t("SL ikut di order")],
});

/** The lots that the app has sent, or would have in simulation: the account may have shrunk since the approval. */
export function sentLot({ notes }: ShownCase): number | undefined {
  // Takes the first such note in the list, so one further down doesn't change the result.
  // Undefined when there is none or it has no usable lot.
  const note = notes.find(({ kind }) => kind === "order_placed" || kind === "filled" || kind === "simulated");
  return noteData.parse(note?.data ?? {}).lot;
}

/** In the words of the account's events; with the tickets where not all were closed alike. */
function closerTags(closers: readonly PositionCloser[] = []): string[] {
  const told = closers.map(({ ticket, reason, lot, own, ai, by_user }) => {
    const from = ai && t("dari {ai}", { ai: senderText(ai, getLang()) });
    // A close by the user needs no further reason. Otherwise the deal's reason and the AI that
    // asked for it are joined, and whichever is empty drops out.
    const by = by_user ? t("Anda tutup di ZUV") : [dealCloseReason(reason, true, own), from].filter(Boolean).join(", ");
    // The lot becomes part of the text, so closes for the same reason but with different lots
    // count as different below.
    return { ticket, how: lot && by ? `${lotText(lot)} lot ${by}` : by };
  });
  const alike = new Set(told.map(({ how }) => how));
  const isOne = new Set(told.map(({ ticket }) => ticket)).size === 1;
  // Tickets 11 and 12 closed in the same way give one tag. Closed differently, they give "#11: …"
  // and "#12: …". A single ticket closed in parts needs no number, so its distinct texts stand
  // alone.
  return alike.size > 1 && !isOne ? told.map(({ ticket, how }) => `#${ticket}: ${how}`) : [...alike].filter(Boolean);
}

/** None where the stored text is all that there is to say. */
function bodyOf({ kind, role, text, data: stored }: ShownNote, one: ShownCase, currency: string): NoteBody | undefined {
  const data = noteData.parse(stored ?? {});
  const { plan, review } = one;
  switch (kind) {
    case "plan":
      // The plan is read from the case and not from the note. Without one, the stored text takes
      // over.
      if (!plan) return undefined;
      return {
        text: plan.reasoning,
        aside: plan.invalidation && t("Batal bila: {text}", { text: plan.invalidation }),
        tags: [t(CONFIDENCE_LABELS[plan.confidence]), t("Berlaku {n} menit", { n: plan.valid_minutes })],
        plan,
      };
    case "challenge":
      // An empty list counts as no objection, just like a missing one.
      return {
        ...(data.objections?.length ? { points: data.objections } : { text: t("Tidak ada keberatan.") }),
        tags: [...(data.severity ? [t(SEVERITY_LABELS[data.severity])] : []), t("Tidak menghentikan peluang")],
      };
    case "veto":
      return { verdict: t("DITOLAK"), text };
    case "approved": {
      // With 0.30 as `was` and 0.20 as `lot`, the verdict says that the lot was reduced. A split
      // is mentioned from two parts on, since one part is the total itself.
      const { lot = 0, was = lot, split = [] } = data;
      return {
        verdict: lot < was ? t("DISETUJUI, LOT DIKECILKAN") : t("DISETUJUI"),
        text,
        ...(split.length > 1 && {
          split: t("Lot total {lot}, dibagi {split}", { lot: figure(lot), split: splitText(split) }),
        }),
      };
    }
    case "order_placed":
      return sent(one, data);
    case "filled":
      // A fill that lists tickets is told like a sending, with the plan's levels; one without them
      // tells just the price and lots.
      return data.tickets ? sent(one, data) : { text: filledText(data) };
    case "simulated":
      return {
        text: t("Simulasi: order {lot} lot akan dikirim di sini. Tidak ada yang dikirim ke broker.", {
          lot: figure(data.lot),
        }),
        tags: [t("Otomatis, tanpa AI")],
      };
    case "closed":
      return {
        text:
          data.profit === undefined
            ? t("Posisi ditutup.")
            : t("Posisi ditutup. Hasil {profit}{r}.", resultValues(data.profit, currency, data.r)),
        tags: closerTags(data.closers),
      };
    case "guard_event":
      return {
        text,
        tags: [data.kind === "news" ? t("Berita besar dekat") : t("Harga dekat stop"), t("Penjaga AI diminta menilai")],
      };
    case "guard": {
      // On a note of this kind by another role, the stored text stands without a decision of the
      // AI.
      if (role !== "guard") return undefined;
      const moved = data.action === "moved_stop" && t("Stop dirapatkan ke {sl}", { sl: figure(data.sl) });
      // Any action other than a moved stop or a close reads as holding the position, an absent one
      // included.
      const done = moved || (data.action === "closed" ? t("Posisi ditutup penjaga") : t("Posisi ditahan"));
      return { text, tags: [done, t("Keputusan AI")] };
    }
    case "guard_skip": {
      // The EA's rules are mentioned if the plan has a breakeven or a trailing distance and
      // `lacksRule` doesn't deny them for this case; otherwise just the SL is named.
      const isRuled = (plan?.breakeven_at || plan?.trail_distance) && !lacksRule(one);
      return { text, tags: [isRuled ? t("SL dan aturan di EA tetap menjaga") : t("SL tetap menjaga")] };
    }
    case "review":
      if (!review) return undefined;
      return {
        text: review.summary,
        aside: review.lesson ? t("Pelajaran: {text}", { text: review.lesson }) : undefined,
      };
    default:
      return undefined;
  }
}

/** In whose name the program writes a note of its own. */
const ACTS_AS: Partial<Record<TeamNoteKind, Actor>> = {
  order_placed: "executor",
  filled: "executor",
  simulated: "executor",
  expired: "executor",
  re_review: "executor",
  closed: "guard",
  guard: "guard",
  guard_event: "guard",
  guard_skip: "guard",
  taken_over: "guard",
};

/**
 * Kinds that aren't listed get the tone "plain".
 */
const TONES: Partial<Record<TeamNoteKind, NoteView["tone"]>> = {
  veto: "veto",
  failed: "veto",
  approved: "ok",
  filled: "ok",
  closed: "ok",
  guard_event: "warn",
  guard_skip: "warn",
};

/** None for the opening, whose request stands in the head of the case. `currency` is that of its account. */
export function noteView(note: ShownNote, one: ShownCase, currency: string): NoteView | undefined {
  if (note.kind === "opened") return undefined;
  // A note by "app" is shown under the role that `ACTS_AS` names for its kind: "order_placed"
  // appears as the executor's. Without an entry it stays with "app".
  const role = note.role === "app" ? (ACTS_AS[note.kind] ?? "app") : note.role;
  // `automatic` looks at the stored role first: what the guard wrote itself is the work of an AI,
  // while a note by the app that is shown under the guard can still be automatic.
  return {
    role,
    tone: TONES[note.kind] ?? "plain",
    automatic: note.role !== "guard" && (role === "app" || AUTO_ROLES.includes(role)),
    ...(bodyOf(note, one, currency) ?? { text: note.text }),
  };
}
