/** Which release this is. Release builds put their commit and version here; a local build has neither. */
export const PLOVIK_BUILD: Readonly<{ sha: string; version?: string }> = { sha: 'dev' };
