/**
 * The rules of the library's own records. Plain values in, new values out: nothing here reads storage,
 * draws or reaches the network, and nothing changes a list that it is given.
 */
export * from './library/blocks';
export * from './library/explicit';
export * from './library/followed-artists';
export * from './library/mix-feedback';
export * from './library/mix-plans';
export * from './library/saved-albums';
