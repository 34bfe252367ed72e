/** The product's sign. */
export function BrandMark({ size }: { size: number }) {
  // The view box stays at 824 units, so width and height scale the whole drawing: at size 412 the
  // stroke of 62 units is 31 pixels wide. It is hidden from screen readers, so a name must stand
  // elsewhere.
  return (
    <svg className="brand-mark" width={size} height={size} viewBox="0 0 824 824" aria-hidden="true">
      <defs>
        <linearGradient id="brand" x1="5%" y1="95%" x2="95%" y2="5%">
          <stop offset="0" stopColor="#0a4f5c" />
          <stop offset="1" stopColor="#12977c" />
        </linearGradient>
      </defs>
      <rect width="824" height="824" rx="186" fill="url(#brand)" />
      <path
        d="M232 292h300L232 514h300"
        transform="translate(0 9)"
        fill="none"
        stroke="#fff"
        strokeWidth="62"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <circle cx="632" cy="523" r="27" fill="#8df7c8" />
    </svg>
  );
}
