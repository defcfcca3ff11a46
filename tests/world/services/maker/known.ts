/** What tests and people know of the maker's server. */

export const MAKER = 'selvo.world.test';
export const MAKER_URL = `https://${MAKER}`;

/** The accounts that are there from the start. */
export const FREE_USER = 'libre';
export const VIP_USER = 'vip';
export const PASSWORD = 'quinze-lettres-ou-plus';

export interface Vip {
  state: 'permanent' | 'active' | 'expired';
  expiresAt?: number;
}
