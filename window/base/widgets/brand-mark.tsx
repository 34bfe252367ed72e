export const BRAND_ICON = new URL("../../icon.svg", import.meta.url).href;

/** The product's sign; also the window's icon. */
export function BrandMark({ size }: { size: number }) {
  return <img className="brand-mark" src={BRAND_ICON} width={size} height={size} alt="" draggable={false} />;
}
