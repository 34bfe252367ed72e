/*
 * Compares what registerIpc registers with the table of the window's api, so that a request or
 * message without a handler, or a handler without an entry, fails here. Nothing is asked: the
 * handlers are only registered, on a window that is never opened.
 */
import { expect, test, vi } from "vitest";
import type { Application } from "../../desktop/application.ts";
import { API_TABLE, type ApiKind } from "../../shared/api.ts";
import { CH } from "../../shared/channels.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { programOf } from "../program.ts";
import { Shell } from "../shell.ts";
import { readSwitches } from "../switches.ts";
import { MainWindow } from "../window.ts";
import { registerIpc } from "./register.ts";

/**
 * Table entries name a channel by its key in CH; the handlers register under its value, so the key
 * is translated here.
 */
const channelsOf = (wanted: ApiKind) =>
  new Set(Object.values(API_TABLE).flatMap(([kind, key]) => (kind === wanted ? [CH[key]] : [])));

test("all that the window can ask or tell has one handler, and no handler waits for anything else", () => {
  const userData = freshFolder();
  const switches = readSwitches({}, false);
  const window = new MainWindow({ userData, program: userData, switches, language: async () => "en", log: () => {} });
  // The spies have to be in place before registerIpc runs, or its calls would go unseen.
  const handle = vi.spyOn(window.messages, "handle");
  const on = vi.spyOn(window.messages, "on");

  // The application has only its data folder here, so registering must get by without the rest of
  // it.
  registerIpc(programOf(new Shell({ userData } as Application, window, switches, userData)), Promise.resolve());

  expect(new Set(handle.mock.calls.map(([channel]) => channel))).toEqual(channelsOf("request"));
  expect(new Set(on.mock.calls.map(([channel]) => channel))).toEqual(channelsOf("message"));
});

test("every channel belongs to the window's api", () => {
  // Holds in both directions: a key of CH that no entry uses fails as well as an entry with an
  // unknown key.
  expect(new Set(Object.values(API_TABLE).map(([, key]) => key))).toEqual(new Set(Object.keys(CH)));
});
