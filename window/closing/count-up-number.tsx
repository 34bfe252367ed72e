/*
 * Shows a signed amount that can climb from zero to its value, frame by frame. Screen readers get
 * the final value from the start.
 */
import { useEffect, useRef, useState } from "react";
import { formatSigned } from "../base/format.ts";

const RISE_MS = 550;

/** An amount that rises to its value when it is first shown with `count`, and then only follows it. */
export function CountUpNumber({ value, count }: { value: number; count: boolean }) {
  // The rise holds for this value alone; another one ends it at once.
  const first = useRef(value);
  const [part, setPart] = useState(() => (count && !matchMedia("(prefers-reduced-motion: reduce)").matches ? 0 : 1));
  const rising = part < 1 && value === first.current;
  useEffect(() => {
    if (!rising) return setPart(1);
    const start = performance.now();
    let frame = requestAnimationFrame(function rise(now) {
      // A frame's time may lie before the start, hence the floor at zero.
      const passed = Math.min(1, Math.max(0, now - start) / RISE_MS);
      // Fast first, then slower: halfway through, 1 - 0.5³ shows 87.5%.
      setPart(1 - (1 - passed) ** 3);
      if (passed < 1) frame = requestAnimationFrame(rise);
    });
    return () => cancelAnimationFrame(frame);
  }, [rising]);
  return (
    <>
      <span aria-hidden="true">{formatSigned(rising ? value * part : value)}</span>
      <span className="unseen">{formatSigned(value)}</span>
    </>
  );
}
