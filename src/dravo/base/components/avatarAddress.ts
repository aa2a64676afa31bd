import { pageCommands } from '../host/pageCommands';

/** The mac app fetches people's pictures itself, and keeps them for its user. */
export function avatarAddress(address: string): string {
  const { env, user } = (pageCommands()?.config ?? {}) as {
    env?: { client?: string };
    user?: { userID?: unknown };
  };
  const [, host, path] = /^https:\/\/([^/]+)\/(.+)$/.exec(address) ?? [];
  if (env?.client !== 'mac' || !user?.userID || !host) return address;
  return `vqavatar://${host}/${host.replaceAll('.', '')}/${user.userID}/${path}/3`;
}
