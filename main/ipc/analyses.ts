import { writeFile } from "node:fs/promises";
import type { Window } from "../../desktop/window.ts";
import type { ChartShot, FeedQuery } from "../../shared/analyses.ts";
import { CH, type Channel } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { AnalysisClient, NewAnalysis } from "../analyses/client.ts";
import { areaInPage, pictureName } from "../page/picture.ts";
import { attempt, type Ipc } from "./ipc.ts";

const SEND_WIDTH = 2560;
const MIN_SIDE = 40;

export interface AnalysesIpcContext {
  /** None where this build has no service. */
  client: AnalysisClient | undefined;
  /** What the service knows an account's owner by. */
  credential: (account: string) => string | undefined;
  window: () => Pick<Window, "pageSize" | "picture"> | undefined;
  copyPicture: (png: Buffer) => Promise<void>;
  /** Where the user wants a picture of this name, or none. */
  pictureFile: (name: string) => Promise<string | undefined>;
  openLink: (address: string) => Promise<unknown>;
  log: (...parts: unknown[]) => void;
}

/** The value when it is a text of this form. */
const like = (form: RegExp, value: unknown): string | undefined =>
  typeof value === "string" && form.test(value) ? value : undefined;

const POST_ID = /^[0-9A-Z]{8}$/;

function postId(id: unknown): string {
  const known = like(/^[0-9A-Z]{8}$/i, id);
  if (!known) throw new Error(t("Analisa ini sudah tidak ada."));
  return known.toUpperCase();
}

/** What goes out of a request from the window: levels that can be prices, a note that says something. */
function newAnalysis(request: unknown, image: string): NewAnalysis {
  const { title, symbol, timeframe, direction, entry, sl, tp, price, note, visibility } = recordOf(request);
  const cut = (value: unknown, length: number) => (typeof value === "string" ? value.slice(0, length) : "");
  const level = (value: unknown) => (Number.isFinite(value) && (value as number) > 0 ? (value as number) : undefined);
  return {
    title: cut(title, 120),
    symbol: cut(symbol, 30),
    timeframe: cut(timeframe, 5),
    direction: direction === "BUY" || direction === "SELL" ? direction : "NONE",
    entry: level(entry),
    sl: level(sl),
    tp: level(tp),
    price: level(price),
    note: cut(note, 1200).trim() ? cut(note, 1200) : undefined,
    visibility: visibility === "LINK" ? "LINK" : "PUBLIC",
    image,
  };
}

export function registerAnalysesIpc(ipc: Ipc, context: AnalysesIpcContext): void {
  const { client, window, copyPicture, pictureFile, openLink, log } = context;
  /** The last captured picture, once to copy and save, once to see and post. */
  let shot: { png: Buffer; jpeg: string } | undefined;

  const openWindow = () => {
    const open = window();
    if (!open) throw new Error("forbidden");
    return open;
  };

  ipc.handle(CH.analysisCapture, (rect) => {
    const open = openWindow();
    return attempt(async (): Promise<ChartShot> => {
      const area = areaInPage(rect, await open.pageSize());
      if (!area || area.width <= MIN_SIDE || area.height <= MIN_SIDE) throw new Error(t("Area chart tidak terbaca."));
      const png = await open.picture({ rect: area, maxWidth: SEND_WIDTH });
      const jpeg = await open.picture({ rect: area, maxWidth: SEND_WIDTH, format: "jpeg", quality: 92 });
      if (png.data.length === 0 || jpeg.data.length === 0) throw new Error(t("Gambar chart kosong. Coba lagi."));
      shot = { png: png.data, jpeg: jpeg.data.toString("base64") };
      return { preview: `data:image/jpeg;base64,${shot.jpeg}`, width: jpeg.width, height: jpeg.height };
    });
  });

  ipc.handle(CH.analysisImage, (mode, name) => {
    openWindow();
    return attempt(async (): Promise<{ saved: boolean; file?: string }> => {
      if (!shot) throw new Error(t("Ambil gambar chart dulu."));
      const { png } = shot;
      if (mode === "copy") {
        await copyPicture(png);
        return { saved: true };
      }
      if (mode !== "save") throw new Error("bad mode");
      const file = await pictureFile(pictureName(name, "analisa"));
      if (!file) return { saved: false };
      await writeFile(file, png);
      return { saved: true, file };
    });
  });

  const serve = (channel: Channel, ask: (client: AnalysisClient, ...args: unknown[]) => Promise<unknown>) =>
    ipc.handle(channel, (...args) =>
      attempt(async () => {
        if (!client) throw new Error(t("Server analisa belum diatur di build ini."));
        return ask(client, ...args);
      }),
    );

  const credentialOf = (account: unknown) =>
    typeof account === "string" && account.length <= 200 ? context.credential(account) : undefined;
  const needed = (account: unknown): string => {
    const credential = credentialOf(account);
    if (!credential) throw new Error(t("Berbagi analisa sedang tidak tersedia. Coba lagi nanti."));
    return credential;
  };

  serve(CH.analysisMe, async (service, account) => service.me(needed(account)));
  serve(CH.analysisSetName, async (service, account, name) => {
    const credential = needed(account);
    if (typeof name !== "string" || name.length > 60) {
      throw new Error(t("Nama 2–24 karakter: huruf, angka, spasi, titik, minus, garis bawah."));
    }
    return service.setName(credential, name);
  });
  serve(CH.analysisCreate, async (service, account, request) => {
    const credential = needed(account);
    if (!shot) throw new Error(t("Ambil gambar chart dulu."));
    const post = await service.create(credential, newAnalysis(request, shot.jpeg));
    log(`analysis shared: ${post.id} ${post.pair} ${post.timeframe} ${post.visibility}`);
    return post;
  });
  serve(CH.analysisFeed, async (service, account, query) => {
    const { pair, author, before } = recordOf(query);
    const wanted: FeedQuery = {
      pair: like(/^[\w.#+-]{1,24}$/, pair),
      author: like(/^[0-9A-Z]{10}$/, author),
      before: like(POST_ID, before),
    };
    return service.feed(credentialOf(account), wanted);
  });
  serve(CH.analysisMine, async (service, account, before) => service.mine(needed(account), like(POST_ID, before)));
  serve(CH.analysisPairs, async (service) => service.pairs());
  serve(CH.analysisOne, async (service, account, id) => service.one(credentialOf(account), postId(id)));
  serve(CH.analysisDelete, async (service, account, id) => {
    await service.remove(needed(account), postId(id));
    return true;
  });
  serve(CH.analysisReport, async (service, account, id) => {
    await service.report(needed(account), postId(id));
    return true;
  });

  ipc.handle(CH.analysisPicture, async (path) => (await client?.image(path)) ?? null);
  ipc.handle(CH.analysisOpen, async (link) => {
    const post = like(/^https:\/\/\S+\/a\/[0-9A-Z]{8}$/, link);
    if (post) await openLink(post);
  });
}
