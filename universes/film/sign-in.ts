/** However late the code comes, the film website gets it, if it is still open. */
export async function signInWebsite(isOpen: () => boolean): Promise<void> {
  const { relayCode } = await import('../../page/accounts/account/client');
  const code = await relayCode();
  if (code && isOpen()) window.hostAPI?.selvoFilmSignIn(code);
}
