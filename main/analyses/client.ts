/*
 * Speaks HTTP with the service where chart analyses are shared. The methods that expect JSON all
 * go through #call, which adds the credential, sets a time limit, holds the answer against a zod
 * form and turns refusals and network failures into an AnalysisApiError with a translated message.
 * Pictures take another way: image checks the path, looks in the cache and only then downloads,
 * and it gives undefined where the others throw. makeAnalysisClient decides from the address
 * whether there is a client at all.
 */
import { z } from "zod";
import { readJson } from "../../core/store/json.ts";
import { isLocalUrl } from "../../shared/ai-presets.ts";
import type { AnalysisAuthor, AnalysisPage, FeedQuery, PairCounts, SharedAnalysis } from "../../shared/analyses.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { MAKER } from "../maker.ts";
import { PictureCache } from "./picture-cache.ts";

const TIME_LIMIT_MS = 15_000;
const PAGE = 24;

const text = (max: number) => z.string().max(max);
/** The service writes null for what isn't there. */
const maybe = <T>(form: z.ZodType<T>) => form.nullish().transform((value) => value ?? undefined);

/**
 * The form also guards the window: an address that isn't http or https fails here. One bad item
 * fails the whole page it came in, since the array is parsed as one value. "satisfies" makes the
 * compiler complain when form and shared type drift apart.
 */
const analysisSchema = z.object({
  id: z.string().regex(/^[0-9A-Z]{8}$/),
  url: z.url({ protocol: /^https?$/ }).max(300),
  image: text(80),
  thumb: text(80),
  author: z.object({ id: text(20), name: text(40) }),
  title: text(120),
  symbol: text(30),
  pair: text(30),
  timeframe: text(5),
  direction: z.enum(["BUY", "SELL", "NONE"]),
  entry: maybe(z.number()),
  sl: maybe(z.number()),
  tp: maybe(z.number()),
  rr: maybe(z.number()),
  price: maybe(z.number()),
  note: maybe(text(2000)),
  visibility: z.enum(["PUBLIC", "LINK"]),
  createdAt: z.string().min(10).max(40),
  mine: maybe(z.boolean()),
}) satisfies z.ZodType<SharedAnalysis>;

const authorSchema = z.object({
  id: text(20),
  name: maybe(text(40)),
  perDay: z.int(),
  leftToday: z.int(),
}) satisfies z.ZodType<AnalysisAuthor>;

const pageSchema = z.object({
  items: z.array(analysisSchema).max(60),
  next: maybe(text(20)),
  total: maybe(z.int()),
}) satisfies z.ZodType<AnalysisPage>;

const pairsSchema = z.object({
  pairs: z.array(z.object({ pair: text(30), count: z.int() })).max(100),
  days: z.int(),
}) satisfies z.ZodType<PairCounts>;

/**
 * A field of the wrong type is dropped by itself: with a code of 42 and a readable message, the
 * message still gets through.
 */
const refusalSchema = z.object({
  code: z.string().optional().catch(undefined),
  message: z.string().optional().catch(undefined),
});

/**
 * A code listed here wins over the service's own message. The phrases are translated when the
 * error is thrown, not when this table is built.
 */
const WORDS: Partial<Record<string, Phrase>> = {
  SHARING_UNAVAILABLE: "Berbagi analisa sedang tidak tersedia. Coba lagi nanti.",
  NAME_TAKEN: "Nama itu sudah dipakai. Pilih nama lain.",
  NAME_INVALID: "Nama 2–24 karakter: huruf, angka, spasi, titik, minus, garis bawah.",
  NAME_REQUIRED: "Pilih nama penulis dulu.",
  DAILY_LIMIT: "Batas analisa per hari sudah tercapai. Coba lagi besok.",
  RATE_LIMITED: "Terlalu banyak permintaan. Coba lagi sebentar.",
  ANALYSIS_NOT_FOUND: "Analisa ini sudah tidak ada.",
  NOT_AUTHOR: "Hanya penulisnya yang bisa menghapus analisa ini.",
  FILE_TOO_LARGE: "Gambar chart terlalu besar.",
  FILE_TYPE_INVALID: "Gambar chart tidak bisa dibaca.",
};

class AnalysisApiError extends Error {
  readonly code: string;
  /**
   * Undefined when no complete HTTP answer arrived, as after a timeout.
   */
  readonly status: number | undefined;

  constructor(code: string, message: string, status?: number) {
    super(message);
    this.code = code;
    this.status = status;
  }
}

export type NewAnalysis = Pick<SharedAnalysis, "title" | "symbol" | "timeframe" | "direction" | "visibility"> &
  Partial<Pick<SharedAnalysis, "entry" | "sl" | "tp" | "price" | "note">> & {
    /** A JPEG in base64. */
    image: string;
  };

interface Request {
  method?: "GET" | "PUT" | "POST" | "DELETE";
  credential?: string;
  body?: object;
}

/** The service through which users share chart analyses. */
export class AnalysisClient {
  readonly #base: string;
  readonly #pictures = new PictureCache();

  constructor(base: string) {
    // The paths below begin with a slash, so a base ending in "/api/" would otherwise give
    // "/api//analyses".
    this.#base = base.replace(/\/+$/, "");
  }

  me = (credential: string) => this.#call(authorSchema, "/analyses/me", { credential });

  setName = (credential: string, name: string) =>
    this.#call(authorSchema, "/analyses/me", { method: "PUT", credential, body: { name } });

  /** Never tried again: if the answer was lost, the analysis may have been published already. */
  create = (credential: string, body: NewAnalysis) =>
    this.#call(analysisSchema, "/analyses", { method: "POST", credential, body }).catch((error) => {
      // Only the words change for a timeout. The code stays TIMEOUT, so callers can still tell it
      // from a refusal.
      if (error.code !== "TIMEOUT") throw error;
      throw new AnalysisApiError(
        error.code,
        t('Server analisa tidak menjawab. Analisa ini mungkin sudah terbit: periksa dulu di "Analisa saya".'),
      );
    });

  /**
   * The fields are picked by name, so anything else the query object carries stays out of the
   * address.
   */
  feed = (credential: string | undefined, { pair, author, before }: FeedQuery) =>
    this.#call(pageSchema, `/analyses?${pageQuery({ pair, author, before })}`, { credential });

  mine = (credential: string, before?: string) =>
    this.#call(pageSchema, `/analyses/mine?${pageQuery({ before })}`, { credential });

  pairs = () => this.#call(pairsSchema, "/analyses/pairs", {});

  one = (credential: string | undefined, id: string) =>
    this.#call(analysisSchema, `/analyses/${encodeURIComponent(id)}`, { credential });

  remove = (credential: string, id: string) =>
    this.#call(z.unknown(), `/analyses/${encodeURIComponent(id)}`, { method: "DELETE", credential });

  report = (credential: string, id: string) =>
    this.#call(z.unknown(), `/analyses/${encodeURIComponent(id)}/report`, { method: "POST", credential, body: {} });

  /** A post's picture as a data address, or none. */
  async image(path: unknown): Promise<string | undefined> {
    // The path is joined to the base and becomes the cache key, so only the exact shape passes:
    // "/a/AB12CD34-t.jpg" does, "/a/../me" doesn't.
    if (typeof path !== "string" || !/^\/a\/[0-9A-Z]{8}(-t)?\.jpg$/.test(path)) return undefined;
    const kept = this.#pictures.get(path);
    if (kept) return kept;
    const bytes = await this.#jpeg(path);
    // A failure isn't kept, so the next call for this path tries the download again.
    if (!bytes) return undefined;
    const picture = `data:image/jpeg;base64,${bytes.toString("base64")}`;
    this.#pictures.set(path, picture);
    return picture;
  }

  async #jpeg(path: string): Promise<Buffer | undefined> {
    try {
      const signal = AbortSignal.timeout(TIME_LIMIT_MS);
      const response = await fetch(this.#base + path, { headers: { accept: "image/jpeg" }, signal });
      const bytes = Buffer.from(await response.arrayBuffer());
      // An answer with a good status can still be something else, such as an HTML page, so the
      // first two bytes must be the JPEG marker FF D8.
      return response.ok && bytes.length >= 4 && bytes[0] === 0xff && bytes[1] === 0xd8 ? bytes : undefined;
    } catch {
      return undefined;
    }
  }

  /**
   * The caller's form decides the type that comes back. An empty body object still counts as a
   * body: report sends "{}" with its content type, while a missing body or credential adds no
   * header.
   */
  async #call<T>(form: z.ZodType<T>, path: string, { method = "GET", credential, body }: Request): Promise<T> {
    const headers = {
      accept: "application/json",
      ...(body && { "content-type": "application/json" }),
      ...(credential && { authorization: `Bearer ${credential}` }),
    };
    const signal = AbortSignal.timeout(TIME_LIMIT_MS);
    let response: Response;
    let content: string;
    try {
      response = await fetch(this.#base + path, { method, headers, body: body && JSON.stringify(body), signal });
      // Read inside the try, because the time limit also covers a body that stalls after the
      // headers have arrived.
      content = await response.text();
    } catch {
      // Nothing but the time limit aborts this signal, so its state tells a slow server from one
      // that can't be reached.
      throw signal.aborted
        ? new AnalysisApiError("TIMEOUT", t("Server analisa tidak menjawab. Coba lagi."))
        : new AnalysisApiError("UNREACHABLE", t("Server analisa tidak terjangkau. Periksa internet Anda."));
    }
    const { status } = response;
    const json = readJson(z.unknown(), content, undefined);
    if (!response.ok) {
      // A refusal without a usable code, say a 502 with an HTML page, becomes HTTP_502. That isn't
      // in WORDS, so the service's message or the general sentence is shown.
      const { code = `HTTP_${status}`, message } = refusalSchema.safeParse(json).data ?? {};
      const words = WORDS[code];
      throw new AnalysisApiError(
        code,
        words ? t(words) : (message ?? t("Server analisa menolak permintaan ini.")),
        status,
      );
    }
    // remove and report pass z.unknown(), which accepts anything, so for them a good status is
    // enough.
    const answer = form.safeParse(json);
    if (answer.success) return answer.data;
    throw new AnalysisApiError("BAD_RESPONSE", t("Jawaban server analisa tidak dikenali. Perbarui aplikasi."), status);
  }
}

/**
 * Undefined fields are left out because URLSearchParams would write them as the word "undefined".
 * With only before set to "x" the result is "limit=24&before=x".
 */
function pageQuery(query: FeedQuery): string {
  const given = Object.entries(query).filter(([, value]) => value !== undefined);
  return String(new URLSearchParams([["limit", String(PAGE)], ...given]));
}

/** The client of this build's service; a development run may name another one. Without an address there is none. */
export function makeAnalysisClient(override?: string): AnalysisClient | undefined {
  // An empty override counts as none and falls back to the build's address.
  const base = override || MAKER.analyses;
  // Requests carry the credential in a header, so plain http is accepted only where isLocalUrl
  // agrees.
  const safe = base && /^\S+$/.test(base) && (base.startsWith("https://") || isLocalUrl(base));
  return safe ? new AnalysisClient(base) : undefined;
}
