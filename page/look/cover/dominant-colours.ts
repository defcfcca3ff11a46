import { analyzeCover } from './cover-analysis';

/** A cover's two most frequent colours. */
export async function getCoverDominantColors(address: string): Promise<[string, string]> {
  const { accent, accent2 } = await analyzeCover(address);
  return [accent, accent2];
}
