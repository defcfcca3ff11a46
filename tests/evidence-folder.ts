/** Where a failing test leaves its screenshot and the application's log. */
export const EVIDENCE = '.cache/failures';
