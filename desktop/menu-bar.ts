import { spawn } from "node:child_process";

export interface MenuEntry {
  label: string;
  /** A second, smaller line; systems before macOS 14 leave it out. */
  detail?: string;
  /** A PNG drawn at twice its size. */
  icon?: { png: Buffer /** One colour, tinted by the system. */; template: boolean };
  checked?: boolean;
  /** With the command key. */
  shortcut?: string;
  submenu?: MenuEntry[];
  /** An entry without a click or a submenu only tells something. */
  onClick?: () => void;
}

interface MenuBarOptions {
  icon: Buffer;
  tooltip: string;
  /** Asked each time the menu opens. */
  menu: () => Promise<(MenuEntry | "separator")[]>;
}

/**
 * The system's own scripting host carries the item. It says "open" when the item is clicked and the number of the entry
 * that was chosen; each line it reads is a menu to show; it ends with its input.
 */
const HOST = `
ObjC.import("Cocoa");
// The scripting host may not know these by their names.
const VARIABLE_LENGTH = -1;
const LEFT_OR_RIGHT_MOUSE_DOWN = 2 | 8;
function run([png, tooltip]) {
  const app = $.NSApplication.sharedApplication;
  app.setActivationPolicy($.NSApplicationActivationPolicyAccessory);
  const say = (text) =>
    $.NSFileHandle.fileHandleWithStandardOutput.writeData($(text + "\\n").dataUsingEncoding($.NSUTF8StringEncoding));
  const picture = (base64, template) => {
    const image = $.NSImage.alloc.initWithData($.NSData.alloc.initWithBase64EncodedStringOptions($(base64), 0));
    const pixels = image.representations.objectAtIndex(0);
    image.setSize($.NSMakeSize(pixels.pixelsWide / 2, pixels.pixelsHigh / 2));
    image.setTemplate(template);
    return image;
  };
  const status = $.NSStatusBar.systemStatusBar.statusItemWithLength(VARIABLE_LENGTH);
  const input = $.NSFileHandle.fileHandleWithStandardInput;
  let text = "";
  let target;
  const build = (entries) => {
    const menu = $.NSMenu.alloc.initWithTitle("");
    menu.setAutoenablesItems(false);
    for (const entry of entries) {
      if (entry === "separator") { menu.addItem($.NSMenuItem.separatorItem); continue; }
      const item = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(entry.label, "chosen:", entry.shortcut || "");
      item.setTarget(target);
      item.setTag(entry.id);
      item.setEnabled(entry.enabled);
      if (entry.icon) item.setImage(picture(entry.icon, entry.template));
      if (entry.checked) item.setState(1);
      if (entry.detail && item.respondsToSelector("setSubtitle:")) item.setSubtitle(entry.detail);
      if (entry.submenu) item.setSubmenu(build(entry.submenu));
      menu.addItem(item);
    }
    return menu;
  };
  const method = (implementation) => ({ types: ["void", ["id"]], implementation });
  ObjC.registerSubclass({ name: "MenuBarTarget", methods: {
    "clicked:": method(() => say("open")),
    "chosen:": method((item) => say(String(item.tag))),
    "read:": method((note) => {
      const data = note.userInfo.objectForKey("NSFileHandleNotificationDataItem");
      if (!Number(data.length)) return app.terminate(null);
      text += $.NSString.alloc.initWithDataEncoding(data, $.NSUTF8StringEncoding).js;
      const end = text.indexOf("\\n");
      if (end !== -1) {
        const menu = build(JSON.parse(text.slice(0, end)));
        text = text.slice(end + 1);
        status.setMenu(menu);
        status.button.performClick(null);
        status.setMenu(null);
      }
      input.readInBackgroundAndNotify;
    }),
  } });
  target = $.MenuBarTarget.alloc.init;
  status.button.setImage(picture(png, true));
  status.button.setToolTip(tooltip);
  status.button.setTarget(target);
  status.button.setAction("clicked:");
  status.button.sendActionOn(LEFT_OR_RIGHT_MOUSE_DOWN);
  $.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
    target, "read:", "NSFileHandleReadCompletionNotification", input);
  input.readInBackgroundAndNotify;
  app.run;
}`;

/** The menu as lines of ASCII, so that no character can be split between two reads. */
export function writeMenu(entries: (MenuEntry | "separator")[], clicks: (() => void)[]): string {
  const plain = (entry: MenuEntry | "separator"): unknown => {
    if (entry === "separator") return entry;
    const { icon, onClick, submenu, ...words } = entry;
    const id = onClick ? clicks.push(onClick) - 1 : -1;
    const picture = icon && { icon: icon.png.toString("base64"), template: icon.template };
    return { ...words, ...picture, id, enabled: !!(onClick || submenu), submenu: submenu?.map(plain) };
  };
  const text = JSON.stringify(entries.map(plain));
  return text.replace(/[\u0080-\uffff]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`);
}

/** Puts an item into the macOS menu bar, where it stays until the program ends. Other systems have none: answers false. */
export function showMenuBarItem({ icon, tooltip, menu }: MenuBarOptions): boolean {
  if (process.platform !== "darwin") return false;
  const args = ["-l", "JavaScript", "-e", HOST, icon.toString("base64"), tooltip];
  const host = spawn("osascript", args, { stdio: ["pipe", "pipe", "ignore"] });
  let clicks: (() => void)[] = [];
  let text = "";
  host.on("error", () => {});
  host.stdin.on("error", () => {});
  host.stdout.setEncoding("utf8").on("data", (chunk: string) => {
    const lines = (text + chunk).split("\n");
    text = lines.pop()!;
    for (const line of lines) {
      if (line === "open") {
        clicks = [];
        void menu().then((entries) => host.stdin.write(`${writeMenu(entries, clicks)}\n`));
      } else clicks[Number(line)]?.();
    }
  });
  return true;
}
