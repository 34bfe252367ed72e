/** Major and minor are whole numbers, so 1.3 is below 1.27. An expert that tells no version is an old one. */
export function eaVersionAtLeast(version: string | null | undefined, least: string): boolean {
  if (!version) return false;
  const [major, minor = 0] = version.split(".").map(Number);
  const [leastMajor, leastMinor] = least.split(".").map(Number);
  return major > leastMajor || (major === leastMajor && minor >= leastMinor);
}
