import type { Locator, Page } from "playwright-core";

/** A place on the market screen's chart, as shares of its width and height. */
export async function spot(page: Page, across: number, down: number): Promise<[x: number, y: number]> {
  const box = (await page.locator(".mk-plot .chart-surface").boundingBox())!;
  return [box.x + across * box.width, box.y + down * box.height];
}

export async function drag({ mouse }: Page, from: [number, number], to: [number, number]): Promise<void> {
  await mouse.move(...from);
  await mouse.down();
  await mouse.move(...to, { steps: 4 });
  await mouse.up();
}

/** Pulls an order's line a little way down. */
export async function lower(line: Locator): Promise<void> {
  const { x, y, width, height } = (await line.boundingBox())!;
  await drag(line.page(), [x + width / 2, y + height / 2], [x + width / 2, y + height / 2 + 24]);
}
