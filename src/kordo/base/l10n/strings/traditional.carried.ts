import * as piece from './zh_TW';

/** The texts in traditional Chinese. */
export const traditional = () => piece;
