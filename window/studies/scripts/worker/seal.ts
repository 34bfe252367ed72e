/**
 * The language's own library, without what makes code of text (`eval`, `Function`, `WebAssembly`) and what waits or runs
 * later (`Atomics`, `FinalizationRegistry`). It lists what stays, so that whatever browsers add next is gone too.
 */
const ALLOWED = new Set<PropertyKey>(
  `globalThis undefined NaN Infinity isFinite isNaN parseFloat parseInt
  decodeURI decodeURIComponent encodeURI encodeURIComponent
  Object Array Boolean Number BigInt String Symbol Date RegExp Math JSON Intl Reflect Proxy Promise Iterator
  Map Set WeakMap WeakSet
  Error AggregateError EvalError RangeError ReferenceError SyntaxError TypeError URIError
  ArrayBuffer DataView Int8Array Uint8Array Uint8ClampedArray Int16Array Uint16Array Int32Array Uint32Array
  BigInt64Array BigUint64Array Float32Array Float64Array`.split(/\s+/),
);

const empty = (owner: object, key: string) =>
  Object.defineProperty(owner, key, { value: undefined, writable: false, configurable: false });

/** Takes all else from this thread, for good. Throws where something can't be taken: no script may run then. */
export function seal(): void {
  for (let level = globalThis; level !== Object.prototype; level = Object.getPrototypeOf(level)) {
    for (const key of Reflect.ownKeys(level)) {
      if (ALLOWED.has(key) || Reflect.deleteProperty(level, key)) continue;
      const stays = Object.getOwnPropertyDescriptor(level, key)?.value;
      if (typeof stays !== "number" && typeof stays !== "string") throw new Error(`${String(key)} cannot be removed`);
    }
  }
  // Every function leads to the constructor of its kind, which makes code of text.
  for (const kind of [() => {}, async () => {}, function* () {}, async function* () {}]) {
    empty(Object.getPrototypeOf(kind), "constructor");
  }
  // The browser would hand this function those that stand on the stack.
  empty(Error, "prepareStackTrace");
}
