import { readdir, readFile } from "node:fs/promises";
import { extname, join, relative, sep } from "node:path";
import type { Reply, Session } from "./pipe.ts";

/** Made up and never looked up: every request to it is answered here. "localhost" makes it a secure context. */
export const ORIGIN = "https://app.zuvara.localhost";

const POLICY = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "media-src 'self' data: blob:",
  "connect-src 'self'",
  "worker-src 'self' blob:",
  "manifest-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
  // Without allow-popups the page can open no window.
  "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
].join("; ");

/**
 * A worker doesn't inherit the page's policy, but takes that of its own file. One that is built from "NAME.sealed.ts"
 * runs code that isn't ours: it may load that from a blob, and nothing else from anywhere.
 */
const SEALED_FILE = /\.sealed-[\w-]+\.js$/;
const SEALED_POLICY = "default-src 'none'; script-src blob:; worker-src 'none'";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
};

/** By the path in their address. */
export type PageFiles = ReadonlyMap<string, Buffer>;

/**
 * All that a page may load, read at once. The folder may be built anew while the program runs: the open page would miss
 * the screens that it hasn't loaded yet, and a page of the new build wouldn't fit the program.
 */
export async function readPageFiles(folder: string): Promise<PageFiles> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return new Map(
    await Promise.all(
      files.map(async (file) => [`/${relative(folder, file).replaceAll(sep, "/")}`, await readFile(file)] as const),
    ),
  );
}

/** What an address of our origin names; nothing when it can't be read. */
function pathOf(url: string): string {
  try {
    const path = decodeURIComponent(new URL(url).pathname);
    return path === "/" ? "/index.html" : path;
  } catch {
    return "";
  }
}

/** Answers the page's requests from its files and stops every other one. */
export async function serveFiles(session: Session, files: PageFiles): Promise<void> {
  const answer = async ({ requestId, request }: Reply) => {
    if (!request.url.startsWith(`${ORIGIN}/`)) {
      // "Aborted" leaves the page standing; other reasons put an error page in its place.
      await session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return;
    }
    const path = pathOf(request.url);
    const body = files.get(path);
    const headers = {
      "content-type": body ? (TYPES[extname(path)] ?? "application/octet-stream") : "text/plain",
      "content-security-policy": SEALED_FILE.test(path) ? SEALED_POLICY : POLICY,
      "x-content-type-options": "nosniff",
      "cache-control": "no-store",
    };
    await session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: body ? 200 : 404,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body?.toString("base64") ?? "",
    });
  };
  // A request whose page has gone meanwhile needs no answer.
  session.on("Fetch.requestPaused", (paused) => void answer(paused).catch(() => {}));
  await session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
}
