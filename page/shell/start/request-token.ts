const LOCAL_API = /^http:\/\/127\.0\.0\.1:\d+\/api\//;

/**
 * The local server answers only to this run's own pages: every request to it carries the token, as a header unless
 * its address has it.
 */
export function addTokenToRequests(): void {
  const token = window.hostAPI?.serverToken;
  if (!token) return;
  const send = window.fetch.bind(window);
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    if (!LOCAL_API.test(address) || new URL(address).searchParams.has('t')) return send(input, init);
    const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined));
    headers.set('X-Plovik-Token', token);
    return send(input, { ...init, headers });
  };
}
