interface Build {
  sha: string;
  version?: string;
}

/** Filled in by the bundler, for a release only. */
declare const SELVO_RELEASE: Build | null | undefined;

/** Which release the pages belong to. A local build has no version, so it never asks for page updates. */
export const PLOVIK_BUILD: Readonly<Build> = (typeof SELVO_RELEASE === 'object' && SELVO_RELEASE) || {
  sha: 'dev',
};
