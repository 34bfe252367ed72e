// Runs inside a report. The page is complete without it: it adds the theme, the choices and the reading of charts.

const root = document.documentElement;

/**
 * Only "dark" and "light" are taken from the address. With anything else data-theme stays unset,
 * and the first click turns round what the system prefers; from then on the attribute decides.
 */
function initTheme() {
  const asked = new URLSearchParams(location.search).get("theme");
  if (asked === "dark" || asked === "light") root.dataset.theme = asked;
  document.getElementById("theme").addEventListener("click", () => {
    const dark = root.dataset.theme
      ? root.dataset.theme === "dark"
      : matchMedia("(prefers-color-scheme: dark)").matches;
    root.dataset.theme = dark ? "light" : "dark";
  });
}

/**
 * Buttons with one name form a group in which the one with this value is pressed. Views are
 * matched by data-of, so the views of other groups keep their state.
 */
function choose({ name, value }) {
  for (const button of document.getElementsByName(name)) button.ariaPressed = String(button.value === value);
  for (const view of document.querySelectorAll("report-view")) {
    if (view.dataset.of === name) view.hidden = view.dataset.value !== value;
  }
}

/**
 * Sets textContent, so a label with < in it appears as text and is not read as markup.
 */
function add(parent, tag, text = "", className = "") {
  return parent.appendChild(Object.assign(document.createElement(tag), { textContent: text, className }));
}

function tooltip(chart) {
  const box = add(chart, "div", "", "tip");
  box.ariaHidden = "true";
  box.hidden = true;
  chart.addEventListener("keydown", ({ key }) => {
    if (key === "Escape") box.hidden = true;
  });
  return {
    show(anchor, [title, ...rows]) {
      box.replaceChildren();
      add(box, "p", title, "tip-title");
      for (const [label, value, key] of rows) {
        const row = add(box, "p");
        if (key) add(row, "u", "", key);
        add(row, "b", value);
        add(row, "span", ` ${label}`);
      }
      // The box has to be visible before it is measured: a hidden element has an offsetWidth of 0.
      box.hidden = false;
      const [host, mark] = [chart.getBoundingClientRect(), anchor.getBoundingClientRect()];
      const [x, width] = [mark.left + mark.width / 2 - host.left, box.offsetWidth];
      // Right of the mark if it fits, else left of it. In a chart 400 wide with the mark at 350
      // and a box of 120, 350 + 14 + 120 is too far, so the box starts at 350 − 14 − 120 = 216.
      const left = x + 14 + width > host.width ? x - 14 - width : x + 14;
      box.style.left = `${Math.max(0, Math.min(left, host.width - width))}px`;
      // Ten pixels above the mark, but not above the window: −host.top is the window's upper edge
      // as measured from the chart.
      box.style.top = `${Math.max(-host.top, mark.top - host.top - box.offsetHeight - 10)}px`;
    },
    hide() {
      box.hidden = true;
    },
  };
}

/** Where a key leads from `index`; nowhere when it is none of ours. */
function stepOf(event, index, last) {
  const to = {
    ArrowLeft: index - 1,
    ArrowUp: index - 1,
    ArrowRight: index + 1,
    ArrowDown: index + 1,
    Home: 0,
    End: last,
  }[event.key];
  // Keys with Alt stay with the browser, where Alt and an arrow can mean back or forward. For a
  // key that is used, preventDefault keeps the page from scrolling.
  if (to === undefined || event.altKey) return undefined;
  event.preventDefault();
  return Math.max(0, Math.min(last, to));
}

function readBars(chart, tips, tip) {
  const hits = [...chart.querySelectorAll(".hit")];
  function show({ target }) {
    const hit = target.closest(".hit");
    // The readings have no key of their own: the first belongs to the first .hit in the document,
    // and so on, so both must keep the same order.
    if (hit) tip.show(hit.querySelector(".bar") ?? hit, tips[hits.indexOf(hit)]);
    else tip.hide();
  }
  chart.addEventListener("pointerover", show);
  chart.addEventListener("focusin", show);
  chart.addEventListener("pointerleave", tip.hide);
  chart.addEventListener("focusout", tip.hide);
  chart.addEventListener("keydown", (event) => {
    const next = hits[stepOf(event, hits.indexOf(event.target), hits.length - 1)];
    if (!next) return;
    // Only one bar stays in the tab order, so Tab passes the chart in one stop and the arrows move
    // within it.
    for (const hit of chart.querySelectorAll('.hit[tabindex="0"]')) hit.tabIndex = -1;
    next.tabIndex = 0;
    next.focus();
  });
}

/**
 * Each point is [x, y, reading], with x and y in percent of the plot. The index outlives hiding,
 * so focus and arrow keys go on from the point last read, at first the newest.
 */
function readLine(scan, points, tip) {
  const [hair, dot] = scan.children;
  let index = points.length - 1;
  function show(next = index) {
    index = next;
    const [x, y, reading] = points[index];
    const [title, ...rows] = reading;
    hair.style.left = dot.style.left = `${x}%`;
    dot.style.top = `${y}%`;
    scan.classList.add("reading");
    scan.ariaValueNow = String(index);
    scan.ariaValueText = `${title}: ${rows.map(([label, value]) => `${label} ${value}`).join(", ")}`;
    tip.show(dot, reading);
  }
  function hide() {
    scan.classList.remove("reading");
    tip.hide();
  }
  scan.addEventListener("pointermove", ({ clientX }) => {
    const { left, width } = scan.getBoundingClientRect();
    // Distance in percent of the width: a pointer 130 into 500 is at 26, so of points at 0, 25 and
    // 50 the second wins. On a tie the earlier point stays.
    const off = (i) => Math.abs(points[i][0] - ((clientX - left) / width) * 100);
    show(points.reduce((nearest, _, i) => (off(i) < off(nearest) ? i : nearest), 0));
  });
  // Wrapped so that the event is not passed on as the index.
  scan.addEventListener("focus", () => show());
  scan.addEventListener("pointerleave", hide);
  scan.addEventListener("blur", hide);
  scan.addEventListener("keydown", (event) => {
    const next = stepOf(event, index, points.length - 1);
    if (next !== undefined) show(next);
  });
}

initTheme();
document.getElementById("print")?.addEventListener("click", () => print());
for (const button of document.querySelectorAll("button[aria-pressed]")) {
  button.addEventListener("click", () => choose(button));
}
for (const chart of document.querySelectorAll(".chart")) {
  const readings = JSON.parse(chart.querySelector("script").textContent);
  const scan = chart.querySelector(".scan");
  if (scan) readLine(scan, readings, tooltip(chart));
  else readBars(chart, readings, tooltip(chart));
}
