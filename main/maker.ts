/** The maker's own services, as this build reaches them. One without an address is off, and the window says so. */
export const MAKER: {
  /** The release folder, an https address that ends with "/". */
  releases?: string;
  /** The service of shared analyses, an https address. */
  analyses?: string;
} = {};
