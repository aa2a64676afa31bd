/*
 * Walks users of different standing through the questions that come before the AI. `serve`
 * replaces fetch with canned answers, and `open` calls `handleOpenAI` with spies for the callback
 * and the host's events. What is checked is whether the callback runs, which notices go out and
 * what is sent to the services.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../common/ui/tokens.css';
import { handleOpenAI } from './handleOpenAI';

afterEach(() => {
  // Once its element is off the page, the next render unmounts the old root and builds a new one,
  // so no test sees another's questions.
  document.getElementById('modalRoot')?.remove();
  localStorage.clear();
  vi.unstubAllGlobals();
});

/** The services' answers by path; each call is written down. */
function serve(answers: Record<string, unknown>) {
  const calls: [string, RequestInit | undefined][] = [];
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const { pathname } = new URL(address);
    calls.push([pathname, options]);
    // A path without an answer fails as a lost connection does, by rejecting.
    if (!(pathname in answers)) throw new TypeError('no connection');
    return new Response(JSON.stringify(answers[pathname]));
  });
  return calls;
}
const registration = '/third/ai-registration/v1/status';
/**
 * The outer code says that the service answered; the inner one is the user's own standing.
 */
const status = (code: number) => ({ [registration]: { status: { code: 200 }, data: { status: code } } });

async function open(user = {}) {
  const callback = vi.fn();
  const dispatch = vi.fn();
  // Resolves once the questions are shown, not when they are answered.
  await handleOpenAI({ callback, eventManager: { dispatch }, user });
  return { callback, dispatch };
}

test('who has agreed and has a phone number goes straight through', async () => {
  serve(status(10));
  localStorage.setItem('aiAgreement', 'true');
  expect((await open({ mobile: '1' })).callback).toHaveBeenCalledOnce();
});

// The last column counts notices: a refused application ends silently, a lost connection tells the
// user once.
test.each([
  ['a refused application', status(20), 0],
  ['no connection', {}, 1],
])('%s opens nothing', async (_, answers, messages) => {
  serve(answers);
  const { callback, dispatch } = await open();
  expect([callback.mock.calls.length, dispatch.mock.calls.length]).toEqual([0, messages]);
  expect(document.getElementById('modalRoot')).toBeNull();
});

test('a new user agrees, binds a phone number, and goes on', async () => {
  // Nothing is stored and no phone number is known, so the agreement comes first and the phone
  // number after it.
  const calls = serve({
    ...status(99),
    '/RegistrationCheck.action': { message: 'registration.available', isValidPhoneNumber: true },
    '/SendOneTimePassword.action': { success: true, sessionId: 's' },
    '/BindPhoneNumberJSON.action': { success: true },
  });
  const execCommand = vi.fn();
  vi.stubGlobal('VQ', { execCommand });
  const { callback, dispatch } = await open();
  await expect.element(page.getByText('立即体验')).toBeDisabled();
  await userEvent.click(page.getByRole('checkbox'));
  await userEvent.click(page.getByText('立即体验'));
  await userEvent.fill(page.getByPlaceholder('请输入手机号'), '13812345678');
  await userEvent.click(page.getByText('获取验证码'));
  // The button counts down after a code is sent and can't be pressed meanwhile.
  await expect.element(page.getByText('60s')).toBeDisabled();
  await userEvent.fill(page.getByPlaceholder('请输入短信验证码'), '123456');
  await userEvent.click(page.getByRole('button', { name: '绑定手机号' }));
  await vi.waitFor(() => expect(callback).toHaveBeenCalledOnce());
  expect(dispatch).toHaveBeenCalledWith('notify', { info: '绑定成功' });
  // The host hears only a masked number: three digits, five stars, three digits.
  expect(execCommand).toHaveBeenCalledWith('updateUserInfo', '{"mobile":"138*****678"}');
  expect(String(calls.at(-1)![1]?.body)).toMatch(
    /^otp=123456&phoneNumber=13812345678&sessionId=s&sig=[\da-f]{32}$/,
  );
});
