/*
 * Keeps contacts in one map shared by all callers, keyed by the id as a string, so that 7 and '7'
 * find the same entry.
 */
import type { Contact } from '../../base/store/slices/sidebars/commentRecords';

const contacts = new Map<string, Contact>();

/** Names and pictures of those who comment, as the host sent them. */
export const contactsCache = {
  setContact(contact: Contact): void {
    contacts.set(String(contact.userId), contact);
  },
  setContacts(list: readonly Contact[]): void {
    for (const contact of list) contactsCache.setContact(contact);
  },
  getContact(id: number | string): Contact {
    // Somebody unknown gets a default contact, which isn't stored.
    const known = contacts.get(String(id));
    const userId = Number.parseInt(String(id), 10);
    return known ?? { userId, avatarUrl: '', nickname: '澜屿用户', email: '' };
  },
};
