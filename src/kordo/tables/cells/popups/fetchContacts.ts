/*
 * Asks the contact service for the people the user has been in touch with, then asks for each
 * one's public profile to get the avatar. Host and credentials come from the store at the time of
 * the call. Answers are read as unknown data, so a missing or oddly typed field becomes undefined
 * and doesn't throw.
 */
import { isRecord } from '../../../../common/data/isRecord';
import { errorText } from '../../../../common/log/errorText';
import { getLogger } from '../../../../common/log/loggers';
import { serviceOrigin } from '../../../../common/trust/addresses';
import { editorStore } from '../../../base/store/editorStore';

export interface ContactOption {
  uuid: string;
  id: string;
  name: string;
  email?: string;
  avatar?: string;
}

const log = getLogger('tables');

const options = {
  mode: 'cors',
  credentials: 'include',
  headers: { 'content-type': 'application/json' },
} as const;

const field = (value: unknown, name: string): unknown => (isRecord(value) ? value[name] : undefined);
const text = (value: unknown) => (typeof value === 'string' ? value : undefined);

async function readJson(request: Promise<Response>): Promise<unknown> {
  const response = await request;
  // `fetch` rejects only when no answer comes at all, so a status such as 404 has to be turned
  // into an error here.
  if (!response.ok) throw new Error(`the contact service answered ${response.status}`);
  return response.json();
}

/** Whom the user knows, as the contact service of his host says. */
export async function fetchContacts(): Promise<ContactOption[]> {
  const { serviceHost, authToken, userID } = editorStore.getState().user;
  const host = serviceOrigin(serviceHost);
  if (!host) return [];
  const body = JSON.stringify({
    token: authToken || '$' + '{auth}',
    userId: String(userID),
    pageable: false,
  });
  const answer = await readJson(
    fetch(`${host}/third/profile/fetchContactedUserList`, { ...options, method: 'POST', body }),
  ).catch(error => {
    log.error('获取SmartTable联系人失败：', errorText(error));
    throw error;
  });
  const users = field(field(answer, 'data'), 'contactedUsers');
  // The profiles are requested side by side, and `Promise.all` keeps the order of the list. One
  // that fails makes the whole call reject.
  return Promise.all(
    (Array.isArray(users) ? users : []).filter(isRecord).map(async ({ userId, nickName, email }) => {
      const id = String(userId);
      const path = '/third/profile/public/restful/public-user-profile?userId=';
      const profile = await readJson(fetch(`${host}${path}${encodeURIComponent(id)}`, options));
      const avatar = text(field(field(profile, 'userProfile'), 'avatarUrl'));
      // Somebody without a nickname goes by the email address, and without that by the id.
      return { id, uuid: id, name: text(nickName) ?? text(email) ?? id, email: text(email), avatar };
    }),
  );
}
