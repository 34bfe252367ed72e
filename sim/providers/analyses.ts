/*
 * Answers HTTP requests from posts, authors and reports held in memory. A request for an existing
 * post's picture is served first, then a pending refusal is applied, and the rest goes to the
 * routing method, whose return value becomes a JSON answer with status 200. Helpers end a request
 * early by throwing a refusal, which turns into its own status and code. Ownership rests on object
 * identity: one credential maps to one author object, and posts hold that same object.
 */
import type { ServerResponse } from "node:http";
import { type Asked, answer, SimulatedService } from "./http-server.ts";

interface Author {
  id: string;
  name: string | null;
}

interface Post {
  id: string;
  author: Author;
  image: Buffer;
  fields: Record<string, unknown>;
}

/**
 * Thrown from any depth below #carryOut to end the request; #respond turns it into an answer with
 * this status and code.
 */
class Refusal extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string) {
    super(code);
    this.status = status;
    this.code = code;
  }
}

const PER_DAY = 10;

/** The service through which users share analyses. Whoever sends a new credential is a new author. */
export class SimulatedAnalyses extends SimulatedService {
  /**
   * Newest first, which #page relies on when it continues after a given post.
   */
  readonly posts: Post[] = [];
  readonly reports: string[] = [];
  /** The request header that carries the credential. */
  readonly #credential: string;
  readonly #authors = new Map<string, Author>();
  #made = 0;
  #refusal: { status: number; code: string; left: number } | undefined;

  /**
   * Node gives incoming header names in lower case, so the name is lowered here or the lookup in
   * #carryOut would miss it.
   */
  constructor(credentialHeader = "authorization") {
    super((asked, response) => this.#respond(asked, response));
    this.#credential = credentialHeader.toLowerCase();
  }

  /** The next requests are refused with this code, whatever they ask. */
  refuse(status: number, code: string, times = 1): void {
    this.#refusal = { status, code, left: times };
  }

  #respond(asked: Asked, response: ServerResponse): void {
    // Both the picture and its "-t" form answer with the same bytes. An unknown id falls through
    // and ends as NOT_FOUND.
    const picture = /^\/a\/([0-9A-Z]{8})(-t)?\.jpg$/.exec(asked.path);
    const post = picture && this.posts.find(({ id }) => id === picture[1]);
    if (post) {
      response.writeHead(200, { "content-type": "image/jpeg" }).end(post.image);
      return;
    }
    try {
      // With times = 2, left goes 2, 1, 0: two requests are refused and the third passes. Served
      // pictures return earlier and use up none.
      if (this.#refusal && this.#refusal.left-- > 0) throw new Refusal(this.#refusal.status, this.#refusal.code);
      answer(response, 200, this.#carryOut(asked));
    } catch (error) {
      // Anything else is passed on to the base class, which answers 500 with its message.
      if (!(error instanceof Refusal)) throw error;
      answer(response, error.status, { code: error.code, message: error.message });
    }
  }

  #carryOut({ method, path, query, headers, body }: Asked): unknown {
    const known = headers[this.#credential];
    const caller = known ? this.#author(known) : undefined;
    // Called just where a route needs an author, so the public list and single posts can be read
    // without a credential.
    const me = () => {
      if (!caller) throw new Refusal(401, "UNAUTHORIZED");
      return caller;
    };
    // "/analyses/SIM00001/report" gives the id "SIM00001" and the action "report"; plain
    // "/analyses" leaves both empty.
    const [, id = "", action = ""] = /^\/analyses(?:\/([^/]+))?(?:\/([^/]+))?$/.exec(path) ?? [];
    if (!path.startsWith("/analyses")) throw new Refusal(404, "NOT_FOUND");
    if (id === "me") return method === "PUT" ? this.#rename(me(), String(body?.name ?? "")) : this.#about(me());
    if (id === "mine")
      return this.#page(
        this.posts.filter(({ author }) => author === me()),
        query,
        caller,
      );
    if (id === "pairs") return this.#pairs();
    if (id === "" && method === "POST") return this.#create(me(), body);
    if (id === "") {
      const [pair, author] = [query.get("pair"), query.get("author")];
      const shown = this.posts.filter(
        (post) =>
          post.fields.visibility === "PUBLIC" &&
          (!pair || post.fields.pair === pair) &&
          (!author || post.author.id === author),
      );
      return this.#page(shown, query, caller);
    }
    const post = this.posts.find((other) => other.id === id);
    if (!post) throw new Refusal(404, "ANALYSIS_NOT_FOUND");
    if (method === "DELETE") {
      // An unknown post is refused before this with 404, a missing credential with 401, and
      // another author with 403.
      if (post.author !== me()) throw new Refusal(403, "NOT_AUTHOR");
      this.posts.splice(this.posts.indexOf(post), 1);
      return {};
    }
    if (action === "report") {
      me();
      this.reports.push(id);
      return {};
    }
    return shared(post, caller);
  }

  /**
   * The same credential gets the same object back, so a later rename also shows in posts already
   * made.
   */
  #author(credential: string): Author {
    const known = this.#authors.get(credential);
    if (known) return known;
    const author = { id: `SIMAUTHOR${this.#authors.size % 10}`, name: null };
    this.#authors.set(credential, author);
    return author;
  }

  /**
   * Counts the author's posts still held, so deleting one gives its place back: 3 posts leave 7.
   */
  #about(author: Author) {
    const posted = this.posts.filter((post) => post.author === author).length;
    return { ...author, perDay: PER_DAY, leftToday: Math.max(0, PER_DAY - posted) };
  }

  #rename(author: Author, name: string) {
    if (!/^[\p{L}\p{N} ._-]{2,24}$/u.test(name)) throw new Refusal(400, "NAME_INVALID");
    // The author's own entry is skipped, so sending one's present name again succeeds.
    if ([...this.#authors.values()].some((other) => other !== author && other.name === name))
      throw new Refusal(409, "NAME_TAKEN");
    author.name = name;
    return this.#about(author);
  }

  #create(author: Author, { image, ...fields }: Record<string, unknown>) {
    if (!author.name) throw new Refusal(400, "NAME_REQUIRED");
    if (this.#about(author).leftToday === 0) throw new Refusal(429, "DAILY_LIMIT");
    const picture = Buffer.from(String(image ?? ""), "base64");
    // A JPEG starts with these two bytes. A missing image decodes to an empty buffer and is
    // refused here too.
    if (picture[0] !== 0xff || picture[1] !== 0xd8) throw new Refusal(400, "FILE_TYPE_INVALID");
    // "XAUUSDm" becomes "XAUUSD"; a symbol without six leading capitals stays as it is.
    const pair = /^[A-Z]{6}/.exec(String(fields.symbol))?.[0] ?? fields.symbol;
    // Three letters and five digits fit the eight characters that the picture path expects.
    const id = `SIM${String(++this.#made).padStart(5, "0")}`;
    const post: Post = { id, author, image: picture, fields: { ...fields, pair, createdAt: new Date().toISOString() } };
    this.posts.unshift(post);
    return shared(post, author);
  }

  #page(posts: Post[], query: URLSearchParams, caller: Author | undefined) {
    const limit = Number(query.get("limit") ?? 24);
    // No "before", or an unknown one, gives -1 + 1 = 0, the first page. With 30 posts and a limit
    // of 24, the first page names its last id as next; the second starts at 24 and ends with null.
    const start = posts.findIndex(({ id }) => id === query.get("before")) + 1;
    const items = posts.slice(start, start + limit).map((post) => shared(post, caller));
    return { items, next: start + limit < posts.length ? items.at(-1)?.id : null, total: posts.length };
  }

  #pairs() {
    const counts = new Map<unknown, number>();
    for (const { fields } of this.posts) counts.set(fields.pair, (counts.get(fields.pair) ?? 0) + 1);
    return { pairs: [...counts].map(([pair, count]) => ({ pair, count })), days: 30 };
  }
}

function shared({ id, author, fields }: Post, caller: Author | undefined) {
  const [entry, sl, tp] = [fields.entry, fields.sl, fields.tp].map((level) =>
    level === undefined ? null : Number(level),
  );
  // Entry 10, stop 9 and target 12 give 2 / 1 = 2. A missing or zero level gives null. The
  // computed fields follow the spread below, so they win over posted ones of the same name.
  const rr = entry && sl && tp ? Math.round((Math.abs(tp - entry) / Math.abs(entry - sl)) * 100) / 100 : null;
  return {
    ...fields,
    id,
    url: `https://analyses.invalid/a/${id}`,
    image: `/a/${id}.jpg`,
    thumb: `/a/${id}-t.jpg`,
    author,
    entry,
    sl,
    tp,
    rr,
    mine: author === caller,
  };
}
