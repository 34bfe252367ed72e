import { readFile } from "node:fs/promises";
import { extname, join, normalize, sep } from "node:path";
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

/** The file that an address of our origin names, or none when it points out of the folder. */
function fileOf(folder: string, url: string): string | undefined {
  let path: string;
  try {
    path = decodeURIComponent(new URL(url).pathname);
  } catch {
    return undefined;
  }
  if (path.includes("\0")) return undefined;
  const file = normalize(join(folder, path === "/" ? "index.html" : path));
  return file.startsWith(normalize(folder) + sep) ? file : undefined;
}

/** Answers the page's requests from the folder and stops every other one. */
export async function serveFiles(session: Session, folder: string): Promise<void> {
  const answer = async ({ requestId, request }: Reply) => {
    if (!request.url.startsWith(`${ORIGIN}/`)) {
      // "Aborted" leaves the page standing; other reasons put an error page in its place.
      await session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return;
    }
    const file = fileOf(folder, request.url);
    const body = file ? await readFile(file).catch(() => undefined) : undefined;
    const headers = {
      "content-type": body ? (TYPES[extname(file!)] ?? "application/octet-stream") : "text/plain",
      "content-security-policy": file && SEALED_FILE.test(file) ? SEALED_POLICY : POLICY,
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
