/** What a deployment fills in besides `shared/config.ts`, which every page's script carries. */

/** Belongs to `lastfmApiKey`, 32 hexadecimal digits. */
export const LASTFM_API_SECRET = '';
