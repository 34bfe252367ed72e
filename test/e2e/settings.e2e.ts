/*
 * Works through the settings as their owner does and checks that what the screen says is in force
 * really is. Limits are tried out by asking for an order preview, whose answer names the limit or
 * the mode that applied. Other tests change settings from outside the screen, switch language in
 * the middle of work, use the keyboard alone, and let a PIN entry run out. Many steps leave a
 * screen and come back, since drafts, warnings and questions must survive that or disappear by it.
 * Each test opens a program or page of its own, but within a test the steps build on one another.
 */
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openDevPage } from "./dev-page.ts";
import { openConnected, openProgram } from "./opened.ts";
import { ask, joinAi, openRoad, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

test("the owner sets limits, gives one account its own, and lets orders really go out", async () => {
  const { page } = await openConnected({ onboardingDone: true });
  const saved = page.getByRole("status").filter({ hasText: "Tersimpan dan langsung berlaku." });
  // Asks for the same 0.05 lot each time, so a changed answer can only come from changed settings:
  // refused at a limit of 0.01, let through at 0.05, refused again at the account's own 0.02.
  const order = () => page.evaluate(() => zuv.tool("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.05 }));
  expect(await order()).toMatchObject({ ok: false, error: "volume 0.05 is above the limit of 0.01 lot per order" });

  await page.getByRole("link", { name: "Mode simulasi" }).click();
  await page.getByLabel("Lot per order", { exact: true }).fill("");
  // Typed key by key with a decimal comma, as an Indonesian user would write it.
  await page.keyboard.type("0,05");
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await saved.waitFor();
  expect(await order()).toMatchObject({ ok: true, data: { mode: "DRY_RUN" } });

  await page.getByRole("button", { name: "Aktifkan LIVE" }).click();
  // The first press only opens the question. Its button has the same name, so this one is looked
  // for inside the alert.
  await page.getByRole("alert").getByRole("button", { name: "Aktifkan LIVE" }).click();
  await page.getByRole("button", { name: "Kembali ke simulasi" }).waitFor();
  expect(await order()).toMatchObject({ ok: true, data: { mode: "LIVE" } });
  // The simulation doesn't reach what began before it.
  await page.getByRole("button", { name: "Kembali ke simulasi" }).click();
  await page.getByText("Yang dimulai di LIVE tetap berjalan di MT5").waitFor();

  await page.getByRole("navigation", { name: "Kategori pengaturan" }).getByRole("button", { name: "Akun" }).click();
  await page.getByLabel("Akun ini punya batas risiko sendiri").check();
  const lot = page.getByLabel("Lot per order maks.");
  // It follows the default limits that were saved beside it.
  expect(await lot.inputValue()).toBe("0,05");
  await lot.fill("0,02");
  const name = page.getByLabel("Nama tampilan");
  await name.fill("Emas");
  // Waits until the account's lot field is gone before going back. Otherwise the screen might
  // never have closed, and a kept draft would prove nothing.
  const leaveAndReturn = async (category: string) => {
    await page.evaluate('location.hash = "/order"');
    await lot.waitFor({ state: "detached" });
    await page.evaluate(`location.hash = "/pengaturan/${category}"`);
  };
  // What isn't saved is still there after another screen, and says that it isn't in force.
  await leaveAndReturn("akun");
  await page.getByText("Belum disimpan, belum berlaku. Yang berlaku: 0,05.").waitFor();
  expect([await lot.inputValue(), await name.inputValue()]).toEqual(["0,02", "Emas"]);
  await page.getByRole("button", { name: "Simpan perubahan" }).click();
  await saved.waitFor();
  // The default limits would allow 0.05 by now; the account's own 0.02 goes before them.
  expect(await order()).toMatchObject({ ok: false, error: "volume 0.05 is above the limit of 0.02 lot per order" });

  // A looser limit that was left there, maybe by somebody else, doesn't come into force unasked with what is saved next.
  await lot.fill("5");
  await leaveAndReturn("akun");
  await name.fill("Utama");
  await page.getByRole("button", { name: "Simpan perubahan" }).click();
  // Asks only about values left over from an earlier visit. Here that is the lot of 5; the name,
  // typed since the return, is saved without being listed.
  const question = page.getByRole("alert").filter({ hasText: "Yang diisi sebelumnya" });
  await question.getByText("Lot per order 0,02 → 5").waitFor();
  await question.getByRole("button", { name: "Batal" }).click();
  // Puts the saved value back, so that no draft of the lot is left for the next question to bring
  // up.
  await lot.fill("0,02");
  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByLabel("Deviasi harga (point)").fill("900");
  await leaveAndReturn("order");
  // The spread is typed after the return and the deviation before it, so the question names the
  // deviation alone, 500 → 900. This time it is accepted.
  await page.locator("#risk-limits").getByLabel("Spread maks. (point)").fill("60");
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await question.getByText("Deviasi harga (point) 500 → 900").waitFor();
  await question.getByRole("button", { name: "Simpan batas risiko" }).click();
  await saved.waitFor();

  // The default limits tell which of them hold there, and lead to those that don't.
  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByLabel("Lot per order", { exact: true }).fill("0,03");
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await page.getByText("Tersimpan. Akun aktif tetap memakai batasnya sendiri.").waitFor();
  await page.getByLabel("Lot per order", { exact: true }).fill("0,04");
  // Two limits change together to tell the cases apart: the lot stays at the account's own 0.02,
  // while the pause around news has no value of its own there and changes with the default.
  await page.getByLabel("Jeda sekitar berita besar (menit)").fill("30");
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await page.getByText("tetapi ini berubah juga di sana: Jeda sekitar berita besar (menit)").waitFor();
  await page.getByRole("link", { name: "Akun aktif punya batas sendiri: 0,02" }).click();
  // The link must not just open the account's page but put the focus into the very field that
  // overrides the default.
  await page.locator("[id^=own-max_lot_per_order]:focus").waitFor();

  await page.getByLabel("Akun yang boleh terhubung sekaligus").fill("3");
  await page.keyboard.press("Enter");
  await page.getByText("sekarang 3.").waitFor();
});

test("going LIVE names what practice has set up, and an MT5 that hasn't heard of the simulation is told of", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true });
  const order = { symbol: "XAUUSD", condition: "price_above", level: 9000, side: "BUY", volume: 0.01, sl: 8000 };
  await page.evaluate('location.hash = "/pengaturan/order"');
  const enable = page.getByRole("button", { name: "Aktifkan LIVE" });
  // The screen is already open when the conditional order is made, so the count in the question
  // has to take in something that came later.
  await enable.waitFor();
  await page.evaluate((order) => zuv.tool("set_conditional_order", order), order);
  await enable.click();
  const question = page.getByRole("alert").filter({ hasText: "dengan uang asli" });
  const setUp = "bisa mengirim order sungguhan: order bersyarat 1.";
  // One second instead of the usual timeout: the count has to be there almost as soon as the
  // question is.
  await question.getByText(setUp).waitFor({ timeout: 1000 });
  await question.getByRole("button", { name: "Aktifkan LIVE" }).click();
  await question.waitFor({ state: "detached" });
  // The same sentence is looked for again once the question has closed, so this time it stands on
  // the page itself.
  await page.getByText(setUp).waitFor();
  await terminal.next("cond_guard");
  // Whatever answers a later question has answered this one.
  await page.evaluate(() => zuv.tool("get_positions"));
  // With the terminal offline the return to simulation can't reach it, and the conditional order
  // there may still fire. The warning has to show on the settings and automation screens, though
  // not in the journal.
  await terminal.offline();
  await page.getByRole("button", { name: "Kembali ke simulasi" }).click();
  const told = page.getByText("1 order bersyarat di sana masih bisa terkirim");
  await told.waitFor();
  await page.evaluate('location.hash = "/jurnal"');
  await told.waitFor({ state: "detached" });
  await page.evaluate('location.hash = "/pengaturan/order"');
  await told.waitFor();
  await page.evaluate('location.hash = "/otomasi"');
  await page.getByRole("heading", { name: "Otomasi" }).waitFor();
  await told.waitFor();
  const notSent = page.getByText("order bersyarat yang terpicu sekarang tidak dikirim");
  // As long as the terminal hasn't been told, the screen must not claim that triggered orders stay
  // unsent. That sentence may appear only after the connection is back, when the warning goes.
  expect(await notSent.count()).toBe(0);
  await terminal.online();
  await told.waitFor({ state: "detached" });
  await notSent.waitFor();

  // What waits at the broker goes on waiting there.
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1000 });
  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByText("order pending masih bisa terisi").waitFor();
});

test("a setting that was saved behind the screen's back shows on it at once, and the search finds another", async () => {
  const { page } = await openConnected({ onboardingDone: true });
  await page.evaluate('location.hash = "/pengaturan/order"');
  const oneClick = page.getByRole("radio", { name: /^One-click/ });
  expect(await oneClick.isChecked()).toBe(false);
  // Saves past the control on the screen, so the radio can change only if the page hears of new
  // settings.
  await page.evaluate(() => zuv.saveSettings({ oneClick: true, quickBeast: false }));
  await expect.poll(() => oneClick.isChecked()).toBe(true);

  // The word that the search field proposes is only the name of a control.
  await page.getByRole("searchbox", { name: "Cari pengaturan" }).fill("TEMA");
  await page.getByRole("radiogroup", { name: "Tema", exact: true }).waitFor();
});

test("a language that an AI sets waits for an open slip or question, and what was typed is still there after it", async () => {
  const { page, dataDir, terminal } = await openRoad();
  const press = async (language: string) => {
    await page.evaluate('location.hash = "/pengaturan/tampil"');
    await page.getByRole("radio", { name: language }).click();
  };
  await page.evaluate('location.hash = "/order"');
  // This label reads the same in both languages, so one locator serves before and after each
  // change.
  const stop = page.getByLabel("Stop loss");
  await stop.fill("2330");
  await page.getByRole("button", { name: /^Preview Market Buy/ }).click();
  await page.getByRole("button", { name: "Send order" }).waitFor();

  await ask(await joinAi(dataDir), "update_settings", { language: "id" });
  // The message is still in English, which shows that the change to Indonesian is being held back
  // by the open slip.
  await page.getByText("The language changes once you have finished").waitFor();
  await sendSlip(page);
  await slipOf(page).getByText("Sent to the broker").waitFor();
  expect(terminal.sent).toBe(1);
  await page.getByRole("button", { name: "Done" }).click();

  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByRole("radio", { name: /^One-click/ }).click();
  const question = page.getByRole("button", { name: "Turn on One-click" });
  await question.waitFor();
  // Gives the waiting change a second in which it could break in. The button is then still found
  // by its English name, so a question holds the language back as a slip does.
  await page.waitForTimeout(1000);
  expect(await question.isVisible()).toBe(true);

  // Whoever presses a language wants it now.
  await press("Indonesia");
  await page.getByRole("heading", { name: "Pengaturan" }).waitFor();

  await page.evaluate('location.hash = "/order"');
  await stop.fill("2340");
  await page.getByLabel("Lot", { exact: true }).focus();
  // A change from outside waits again, and says so in Indonesian. Pressing the language on the
  // settings screen goes ahead of that wait, and the stop of 2340 outlives the switch.
  await page.evaluate(() => zuv.saveSettings({ language: "en" }));
  await page.getByText("Bahasa berganti setelah").waitFor();
  await press("English");
  await page.getByRole("heading", { name: "Settings" }).waitFor();
  await page.evaluate('location.hash = "/order"');
  expect(await stop.inputValue()).toBe("2340");
});

test("the keyboard skips to the content at its first stop, and passes a row of choices at one", async () => {
  const { dataDir } = await freshData({ onboardingDone: true });
  const { page } = await openProgram(dataDir);
  await page.getByRole("button", { name: "Langsung ke isi layar" }).waitFor();
  // Evaluated anew at each use. The poll below presses Tab only while this finds nothing; the
  // press itself yields no 1, so it looks again and stops at the first element with focus.
  const focused = page.locator(":focus");
  // The browser may keep the very first key for itself.
  await expect.poll(async () => (await focused.count()) || page.keyboard.press("Tab")).toBe(1);
  expect(await focused.textContent()).toBe("Langsung ke isi layar");
  await page.keyboard.press("Enter");
  await page.locator("#content:focus").waitFor();

  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByRole("searchbox", { name: "Cari pengaturan" }).fill("TEMA");
  const themes = page.getByRole("radiogroup", { name: "Tema", exact: true });
  // Starts from the chosen theme. An arrow key moves the focus to a neighbour without choosing it,
  // and a single Tab then leaves the whole group instead of visiting each radio.
  await themes.getByRole("radio", { checked: true }).focus();
  await page.keyboard.press("ArrowLeft");
  await themes.locator(":focus[aria-checked=false]").waitFor();
  await page.keyboard.press("Tab");
  expect(await themes.locator(":focus").count()).toBe(0);
});

test("a section that the PIN guards closes once the PIN was given too long ago, and only the PIN opens it again", async () => {
  const page = await openDevPage("pengaturan/tampil", "expired,brief");
  const button = (name: string) => page.getByRole("button", { name });
  // This switch lies inside the guarded section, so its being visible stands for the section being
  // open.
  const inside = page.getByRole("switch", { name: "PIN", exact: true });
  const givePin = async () => {
    await page.getByRole("dialog").getByLabel("PIN").fill("135790");
    await page.keyboard.press("Enter");
    await inside.waitFor();
  };
  await button("Security").click();
  await givePin();
  // Nothing is pressed here: the section has to close by itself when the entry runs out.
  await inside.waitFor({ state: "hidden" });
  await button("Security").click();
  // Turning down the PIN question leaves the section shut; the button "Enter PIN" then offers a
  // second way to it.
  await button("Cancel").click();
  expect(await inside.isVisible()).toBe(false);
  await button("Enter PIN").click();
  await givePin();
});

test("real orders end at one press without the PIN that guards their settings; it is needed to send them again", async () => {
  const page = await openDevPage("ringkasan", "pin,brief");
  const button = (name: string) => page.getByRole("button", { name });
  const question = page.getByRole("dialog", { name: "Enter PIN" });
  await page.evaluate(async () => {
    await zuv.pinConfig({ ask: { risk: true, ai: false } });
    await zuv.pinConfirm("135790");
  });
  // The PIN was given just above, and while that entry lasts no question would come. Waiting for
  // it to run out makes sure that the next step meets the guard.
  await until("the end of the entry", () => page.evaluate(async () => !(await zuv.pinState()).granted));
  await page.getByRole("link", { name: /^LIVE mode/ }).click();
  // The way back to simulation is offered inside the PIN dialog itself, and works with no PIN
  // entered.
  await question.getByRole("button", { name: "Back to simulation" }).click();
  await question.getByText("Simulation: every order").waitFor();
  await button("Cancel").click();
  await page.getByRole("link", { name: /^Simulation mode/ }).click();
  await question.waitFor();
  // In simulation the same dialog offers no way round: neither button is visible, in the dialog or
  // behind it, until the PIN is given.
  expect(await button("Back to simulation").or(button("Enable LIVE")).filter({ visible: true }).count()).toBe(0);
});
