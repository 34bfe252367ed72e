export async function openLink(url: string): Promise<string> {
  return url;
}
