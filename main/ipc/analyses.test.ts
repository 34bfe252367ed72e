/*
 * Drives the IPC handlers for shared analyses against a simulated service that listens for real
 * requests. The handlers are collected in a map and called through ask, as the page would call
 * them through a channel. What they do outside the service, such as taking pictures, opening links
 * and logging, lands as text in said, in order. Several tests need a capture and an author's name
 * first, because creating a post is refused without them.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { CH, type Channel } from "../../shared/channels.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { IpcResult } from "../../shared/result.ts";
import { SimulatedAnalyses } from "../../sim/providers/analyses.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { makeAnalysisClient } from "../analyses/client.ts";
import { pictureFile } from "../page/picture.ts";
import { type AnalysesIpcContext, registerAnalysesIpc } from "./analyses.ts";

const RECT = { x: 10, y: 10, width: 800, height: 400 };
/**
 * Handed out for both formats, so a test can tell that a picture arrived unchanged by comparing
 * bytes.
 */
const PICTURE = Buffer.from([0xff, 0xd8, 1, 2, 3]);

let folder: string;
let service: SimulatedAnalyses;
let said: string[];
let ask: (channel: Channel, ...args: unknown[]) => Promise<IpcResult<never> & { data?: unknown; error?: string }>;

beforeEach(async () => {
  // The expected messages below are the Indonesian ones, so the language must be set before a
  // handler runs.
  setLang("id");
  folder = freshFolder();
  service = await new SimulatedAnalyses().listen();
  said = [];
  ask = open();
});
afterEach(async () => {
  await service.close();
});

/**
 * Registers a fresh set of handlers, with some of the context replaced where a test needs it. Each
 * call starts without a capture, while the service and said are shared with the handlers made
 * before.
 */
function open(change: Partial<AnalysesIpcContext> = {}): typeof ask {
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const ipc = { handle: handlers.set.bind(handlers), on: () => {} };
  registerAnalysesIpc(ipc, {
    client: makeAnalysisClient(`${service.url}/`),
    // "nobody" is the account without a credential: it can read the feed, but it can't delete.
    credential: (account) => (account === "nobody" ? undefined : `secret of ${account}`),
    window: () => ({
      pageSize: async () => ({ width: 1000, height: 600, zoom: 1 }),
      // Notes the format and size asked for, while the answer keeps the same fixed size whatever
      // the rectangle.
      picture: async ({ rect, format = "png" } = {}) => {
        said.push(`${format} ${rect?.width}x${rect?.height}`);
        return { data: PICTURE, width: 2560, height: 1280 };
      },
    }),
    copyPicture: async (png) => void said.push(`copied ${png.length}`),
    pictureFile: (name) => pictureFile(name, folder),
    openLink: async (address) => said.push(address),
    log: (...parts) => said.push(parts.join(" ")),
    ...change,
  });
  return async (channel, ...args) => (await handlers.get(channel)!(...args)) as never;
}

test("a captured chart is posted with sound levels only, found again, reported and deleted", async () => {
  // The picture is checked before the name: with neither, the missing picture is what the user
  // hears of.
  expect(await ask(CH.analysisCreate, "a", {})).toEqual({ ok: false, error: "Ambil gambar chart dulu." });
  expect(await ask(CH.analysisCapture, RECT)).toMatchObject({ ok: true, data: { width: 2560 } });
  const request = {
    title: "Up",
    symbol: "EURUSDm",
    timeframe: "H1",
    direction: "UP",
    entry: 0,
    sl: -1,
    tp: 1.2,
    note: " ",
  };
  expect((await ask(CH.analysisCreate, "a", request)).error).toBe("Pilih nama penulis dulu.");
  await ask(CH.analysisSetName, "a", "Ani");
  const { data: post } = (await ask(CH.analysisCreate, "a", request)) as { data: { id: string; thumb: string } };
  // An entry of 0 and a stop of -1 are no prices and fall away, which leaves only the target of
  // 1.2. The direction UP does not stand with that alone and turns into NONE.
  expect(post).toMatchObject({ direction: "NONE", visibility: "PUBLIC", tp: 1.2, mine: true, author: { name: "Ani" } });
  const { body, headers } = service.asked.at(-1)!;
  // The exact list of keys shows that entry, sl and the blank note are left out of the request and
  // not sent as empty values.
  expect(Object.keys(body).sort()).toEqual(["direction", "image", "symbol", "timeframe", "title", "tp", "visibility"]);
  expect(headers.authorization).toBe("Bearer secret of a");
  // The symbol is shared without the broker's ending: EURUSDm became EURUSD.
  expect(said.at(-1)).toBe(`analysis shared: ${post.id} EURUSD H1 PUBLIC`);

  expect(await ask(CH.analysisFeed, "nobody", { pair: "EURUSD", author: "x", before: "../me" })).toMatchObject({
    data: { items: [{ id: post.id, mine: false }], total: 1 },
  });
  // The author "x" and the cursor "../me" don't have the form of an id and are dropped from the
  // query, so the feed is still answered.
  expect(String(service.asked.at(-1)!.query)).toBe("limit=24&pair=EURUSD");
  // An id in lower case is accepted here, unlike the picture's address in a later test.
  expect((await ask(CH.analysisReport, "b", post.id.toLowerCase())).data).toBe(true);
  expect((await ask(CH.analysisDelete, "b", post.id)).error).toBe("Hanya penulisnya yang bisa menghapus analisa ini.");
  expect((await ask(CH.analysisDelete, "nobody", post.id)).error).toMatch(/^Berbagi analisa sedang tidak tersedia/);
  expect((await ask(CH.analysisDelete, "a", post.id)).data).toBe(true);
  expect((await ask(CH.analysisOne, "a", post.id)).error).toBe("Analisa ini sudah tidak ada.");
});

test("a capture stays inside the page and must show something", async () => {
  // Cut to the page of 1000 by 600: from -5 to 4995 leaves 0 to 1000 across, and from 300 to 5300
  // leaves 300 to 600 down. So 1000x300 is asked for, once as png and once as jpeg.
  await ask(CH.analysisCapture, { x: -5, y: 300, width: 5000, height: 5000 });
  expect(said).toEqual(["png 1000x300", "jpeg 1000x300"]);
  // A width of 40 is too narrow as it stands. With x at 990 only 10 of the 800 are left inside the
  // page, so the size is judged after the cut.
  for (const rect of [{ ...RECT, width: 40 }, { ...RECT, x: 990 }, { ...RECT, x: Number.NaN }, null]) {
    expect((await ask(CH.analysisCapture, rect)).error).toBe("Area chart tidak terbaca.");
  }
  // Without a window the handler throws, where the other failures come back as a result with an
  // error.
  await expect(async () => open({ window: () => undefined })(CH.analysisCapture, RECT)).rejects.toThrow("forbidden");
});

// Only the last part of a path is kept, after either kind of slash. Characters such as a space or
// a question mark become underscores, and the ending is written small. Where no name is left,
// analisa.png is used.
test.each([
  ["C:\\charts/my chart?.PNG", "my_chart_.png"],
  ["../..", "analisa.png"],
  [undefined, "analisa.png"],
])("the picture suggested as %s is saved as %s", async (name, file) => {
  await ask(CH.analysisCapture, RECT);
  expect((await ask(CH.analysisImage, "save", name)).data).toEqual({ saved: true, file: join(folder, file) });
  expect(readFileSync(join(folder, file))).toEqual(PICTURE);
  expect((await ask(CH.analysisImage, "print")).error).toBe("bad mode");
});

test("a post's picture is asked of the service once", async () => {
  await ask(CH.analysisSetName, "a", "Ani");
  await ask(CH.analysisCapture, RECT);
  const { data } = (await ask(CH.analysisCreate, "a", {})) as { data: { thumb: string } };
  // Counted after the post was made, so that only requests for the picture add to it.
  const before = service.asked.length;
  const picture = `data:image/jpeg;base64,${PICTURE.toString("base64")}`;
  expect([await ask(CH.analysisPicture, data.thumb), await ask(CH.analysisPicture, data.thumb)]).toEqual([
    picture,
    picture,
  ]);
  // Two askings made one request: the second was answered from what the first had brought.
  expect(service.asked).toHaveLength(before + 1);
  // The address must match as it was given. In lower case it is answered with null, and the
  // unchanged count below shows that the service was not asked.
  expect(await ask(CH.analysisPicture, data.thumb.toLowerCase())).toBeNull();
  expect(service.asked).toHaveLength(before + 1);

  // One character longer than the ids used elsewhere here. A single post of the wrong form fails
  // the whole feed.
  service.posts[0].id = "ABCDEFGH9";
  expect((await ask(CH.analysisFeed, "a")).error).toBe("Jawaban server analisa tidak dikenali. Perbarui aplikasi.");
});

test("failures of the service are told in words", async () => {
  service.refuse(429, "RATE_LIMITED");
  expect((await ask(CH.analysisPairs)).error).toBe("Terlalu banyak permintaan. Coba lagi sebentar.");
  service.refuse(502, "");
  expect((await ask(CH.analysisOne, "a", "ABCDEFG9")).ok).toBe(false);
  // An id that can't exist gets the same words as a post that was deleted.
  expect((await ask(CH.analysisOne, "a", "too long id")).error).toBe("Analisa ini sudah tidak ada.");
  expect((await open({ client: undefined })(CH.analysisPairs)).error).toBe("Server analisa belum diatur di build ini.");
  await service.close();
  expect((await ask(CH.analysisPairs)).error).toBe("Server analisa tidak terjangkau. Periksa internet Anda.");
  // afterEach closes the service once more, so it needs one that is listening.
  service = await new SimulatedAnalyses().listen();
});

test("only the page of a post opens in the browser, and only safe addresses make a client", async () => {
  // Of the four, only the first passes: the second is not https, the third is no post's page, and
  // the last is no text.
  for (const link of ["https://zuv.example/a/ABCDEFG9", "http://zuv.example/a/ABCDEFG9", "https://zuv.example/", 1]) {
    await ask(CH.analysisOpen, link);
  }
  expect(said).toEqual(["https://zuv.example/a/ABCDEFG9"]);
  // Plain http to another host, an address that doesn't parse, and a local host with the wrong
  // protocol each give no client at all.
  for (const base of ["http://analyses.example", "https://a b", "ftp://localhost"]) {
    expect(makeAnalysisClient(base), base).toBeUndefined();
  }
});
