/*
 * Plays the host against a real Router, with Cache and Auth as its callers, and checks that
 * replies settle the right promises. `host` records what is sent; a test then passes replies to
 * `fromHost` by hand, and only after that awaits the promises, which would otherwise never settle.
 */
import { expect, test } from 'vitest';
import { Auth } from './Auth';
import { Cache } from './Cache';
import { hostRoutes, Router, type RouterOptions } from './Router';

function host(options: Partial<RouterOptions> = {}) {
  const sent: [string, Record<string, any>][] = [];
  // The router writes the correlation id into the payload before it sends, so the copy already
  // holds it.
  const sendMessage = (name: string, payload: object) => sent.push([name, { ...payload }]);
  return { sent, router: new Router({ ...hostRoutes, sendMessage, ...options }) };
}

test('each reply finds its own request, once', async () => {
  const { sent, router } = host();
  const cache = new Cache(router, true);
  const answers = ['a', 'b'].map(href => cache.readDiskAsync(href));
  // The counter is shared by all routers of the module, so the test relies on the step between two
  // ids, not on their values.
  const [first, second] = sent.map(([, { correlationId }]) => correlationId);
  expect(second).toBe(first + 1);
  const reply = { cacheRequest: { correlationId: second }, data: { data: 'of b' } };
  expect(router.fromHost('bold', reply)).toBe(false);
  expect(router.fromHost('cacheddata', reply)).toBe(true);
  expect(() => router.fromHost('cacheddata', reply)).toThrow();
  expect(() => router.fromHost('cacheddata', null)).toThrow();
  // Answered last though asked first. `data` is a plain text here, so `data?.data || data` falls
  // back to the text itself, while 'of b' came out of the inner field.
  router.fromHost('cacheddata', { cacheRequest: { correlationId: first }, data: 'of a' });
  expect(await Promise.all(answers)).toEqual(['of a', 'of b']);

  cache.write('c', 'of c');
  // A oneway route gets no correlation id and leaves nothing waiting.
  expect(sent.at(-1)).toEqual(['saveInCache', { href: 'c', data: 'of c' }]);
  expect(cache.readMem('c')).toBe('of c');
  cache.disableDisk();
  expect(await cache.readDiskAsync('c')).toBeUndefined();
  expect(host({ ignoreUnknownReplies: true }).router.fromHost('cacheddata', reply)).toBe(true);
});

test('a host that answers within the call is heard', async () => {
  const { router } = host({
    // The reply comes while `sendMessage` still runs, so it is heard only because the router
    // stores the resolver before it sends.
    sendMessage: (_name, { serviceName }) =>
      router.fromHost('authtoken', { service: serviceName, token: 'quick' }),
  });
  expect(await new Auth(router).getTokenAsync('drive')).toBe('quick');
});

test('callers share a token request, and a failed one is asked again', async () => {
  const { sent, router } = host();
  const auth = new Auth(router);
  const both = [auth.getTokenAsync('drive'), auth.getTokenAsync('drive', true)];
  expect(sent).toEqual([
    ['requestAuth', { serviceName: 'drive', refresh: false, askUserForPermission: false }],
  ]);
  router.fromHost('authtoken', { service: 'drive', token: 't1' });
  expect(await Promise.all(both)).toEqual(['t1', 't1']);
  expect(await auth.getTokenAsync('drive')).toBe('t1');

  // The code is still null after the first refusal and reads 2001 after the second.
  for (const lastErrorCode of [null, 2001]) {
    const refused = auth.getTokenAsync('drive', true);
    router.fromHost('authtoken', { service: 'drive', errorCode: 2001 });
    await expect(refused).rejects.toMatchObject({ message: 'Auth Error', errorCode: 2001 });
    expect(auth.getLastErrorCode('drive')).toBe(lastErrorCode);
  }
  // One shared request and two refused ones: the repeated call for 't1' sent nothing.
  expect(sent).toHaveLength(3);
});
