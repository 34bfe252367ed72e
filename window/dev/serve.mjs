import react from "@vitejs/plugin-react";
import { build, createServer } from "vite";

/** A sealed worker is no module, and can import nothing: it is served in one piece, as it is when built. */
const sealedWorkers = {
  name: "sealed-workers",
  async load(id) {
    if (!id.includes(".sealed.ts?worker_file")) return;
    const lib = { entry: id.split("?")[0], formats: ["iife"], name: "sealed" };
    const [{ output }] = await build({
      configFile: false,
      logLevel: "warn",
      build: { write: false, lib, rollupOptions: { output: { strict: true } } },
    });
    return output[0].code;
  },
};

/** The window's page with the fake api in place of the main process; changes show at once. */
export async function serve({ port = 0, live = true } = {}) {
  const server = await createServer({
    configFile: false,
    root: `${import.meta.dirname}/..`,
    logLevel: "warn",
    // Servers of tests that run side by side would prepare the packages over each other.
    cacheDir: `${import.meta.dirname}/../../node_modules/.vite/dev-${process.env.VITEST_POOL_ID ?? 0}`,
    server: { port, host: "127.0.0.1", hmr: live, watch: live ? {} : null, fs: { allow: ["../.."] } },
    // All of them from the start, so that no page is reloaded because one more was found.
    optimizeDeps: {
      noDiscovery: true,
      include: [
        "react",
        "react/jsx-runtime",
        "react/jsx-dev-runtime",
        "react-dom",
        "react-dom/client",
        "@floating-ui/react",
        "@tanstack/react-query",
        "react-markdown",
        "zod",
        "@xterm/xterm",
        "@xterm/addon-fit",
      ],
    },
    plugins: [
      react(),
      sealedWorkers,
      {
        name: "fake-api",
        transformIndexHtml: {
          order: "pre",
          // The policy would forbid the development server's own scripts.
          handler: (html) =>
            html
              .replace(/<meta\s+http-equiv="Content-Security-Policy"[^>]*>/, "")
              .replace("<script", '<script type="module" src="/dev/answers.ts"></script><script'),
        },
      },
    ],
  });
  await server.listen();
  return { url: `http://127.0.0.1:${server.httpServer.address().port}/`, close: () => server.close() };
}

if (process.argv[1] === import.meta.filename) {
  const { url } = await serve({ port: Number(process.argv[2] ?? 5199) });
  console.log(`${url}?scenario=ten,dry&lang=en#/pasar`);
}
