/** Repeatable numbers: the same key always gives the same number, in whatever order they are asked for. */

export function mix(key: number, salt: number): number {
  let h = Math.imul(key ^ Math.imul(salt + 0x9e3779b9, 0x85ebca6b), 0xc2b2ae35);
  h ^= h >>> 15;
  h = Math.imul(h, 0x2c1b3c6d);
  h ^= h >>> 12;
  h = Math.imul(h, 0x297a2d39);
  return (h ^ (h >>> 15)) >>> 0;
}

export function textKey(text: string): number {
  let key = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) key = mix(key, text.charCodeAt(i));
  return key;
}

/** From 0 up to, not including, 1. */
export function uniform(key: number): number {
  return mix(key, 17) / 4294967296;
}

/** About a standard normal: the sum of four uniforms, scaled. Never beyond ±3.5. */
export function normal(key: number): number {
  const a = mix(key, 1);
  const b = mix(key, 2);
  return ((a & 0xffff) + (a >>> 16) + (b & 0xffff) + (b >>> 16) - 131070) * (1.7320508 / 65536);
}

/** A sequence for made-up lists: every call gives the next number. */
export function sequence(key: number): () => number {
  let n = 0;
  return () => uniform(mix(key, ++n));
}
