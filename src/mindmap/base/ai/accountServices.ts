/*
 * Talks to the account services: whether the user may use the AI, and the steps for binding a
 * phone number. Those steps run in order, since the session id that `getSMSCode` returns is needed
 * by `bindPhoneNumber`. They go through `ask`, which turns failures into a plain refusal, while
 * the registration status lets errors out to its caller.
 */
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { serviceAddress } from './getServiceBaseUrl';

export const REGISTRATION_MESSAGE = {
  AVAILABLE: 'registration.available',
  UNAVAILABLE: 'registration.unavailable',
} as const;

const REGISTRATION_CHECK = '/RegistrationCheck.action';
const SEND_ONE_TIME_PASSWORD = '/SendOneTimePassword.action';
const BIND_PHONE_NUMBER_URL = '/BindPhoneNumberJSON.action';

const digest = (text: string) => bytesToHex(md5(utf8ToBytes(text)));

/** The answer of a service, or `otherwise` when it refuses or can't be reached. */
async function ask<Answer>(address: string, otherwise: Answer, options?: RequestInit): Promise<Answer> {
  try {
    // Built inside the try, because an unknown service host throws and should count as a refusal
    // too.
    const answer = await fetch(serviceAddress(address), options);
    // Without this inner `await`, a body that isn't JSON would reject outside the try.
    return answer.status === 200 ? await answer.json() : otherwise;
  } catch {
    return otherwise;
  }
}

export async function getAIRegistrationStatus({ hostName = '' } = {}): Promise<{
  status?: { code?: number };
  data?: { status?: number };
}> {
  const address = serviceAddress('/third/ai-registration/v1/status?app=RIDEZ_EVED', hostName);
  // Nothing is caught: `handleOpenAI` tells the user when this rejects.
  return (await fetch(address, { credentials: 'include' })).json();
}

export const checkPhoneNumber = ({ phoneNumber }: { phoneNumber: string }) =>
  ask<{ message: string; isValidPhoneNumber?: boolean; isTwoFactorInUse?: boolean }>(
    `${REGISTRATION_CHECK}?username=${encodeURIComponent(phoneNumber)}&checkUsername=''`,
    { message: REGISTRATION_MESSAGE.UNAVAILABLE },
  );

export const getSMSCode = ({ phoneNumber }: { phoneNumber: string }) => {
  // Covers the number as typed, though the query carries it encoded.
  const sig = digest(`recipient=${phoneNumber}textotp=`);
  return ask<{ success: boolean; sessionId?: string }>(
    `${SEND_ONE_TIME_PASSWORD}?sig=${sig}&recipient=${encodeURIComponent(phoneNumber)}&textotp=`,
    { success: false },
  );
};

export const bindPhoneNumber = ({
  phoneNumber,
  SMSCode,
  sessionId,
}: {
  phoneNumber: string;
  SMSCode: string;
  sessionId: string;
}) =>
  ask<{ success: boolean }>(
    BIND_PHONE_NUMBER_URL,
    { success: false },
    {
      method: 'POST',
      credentials: 'include',
      body: new URLSearchParams({
        otp: SMSCode,
        phoneNumber,
        sessionId,
        sig: digest(phoneNumber + SMSCode + sessionId),
      }),
    },
  );
