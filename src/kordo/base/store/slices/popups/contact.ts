/*
 * Holds one contact popup at a time. Opening returns a fresh id from dispatch, and searching,
 * updating and closing take that id.
 */
import { opener } from './registry';
import { closer, rewriter, singlePopupReducer, storing } from './singlePopup';

export const CREATE_CONTACT = 'CREATE_CONTACT';
export const SEARCH_CONTACT = 'SEARCH_CONTACT';
export const UPDATE_CONTACT = 'UPDATE_CONTACT';
export const CLOSE_CONTACT = 'CLOSE_CONTACT';

export const createContactPopup = opener(storing(CREATE_CONTACT));
/**
 * Leaves just keyWord, enabled and id in the entry; fields from its creation are dropped.
 */
export const searchContact = rewriter(SEARCH_CONTACT, (keyWord: string) => ({ keyWord }));
export const updateContact = rewriter(UPDATE_CONTACT, (record: object = {}) => record);
export const closeContact = closer(CLOSE_CONTACT);

export const contact = singlePopupReducer([CREATE_CONTACT, SEARCH_CONTACT, UPDATE_CONTACT], CLOSE_CONTACT);
