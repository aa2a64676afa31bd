import type { Editor } from '../../base/editor/Editor';
import { isAudio } from './fileKinds';

/** Accounts there have no service that writes down what is said. */
const internationalService = 'corvanta.com';

/** Whether a recording can be turned into text. */
export function enable(filename: string | null | undefined, { config }: Editor): boolean {
  const { isBusiness, serviceHost = '' } = config.user;
  return (
    isAudio(filename) &&
    config.client === 'ios' &&
    !String(serviceHost).includes(internationalService) &&
    String(isBusiness) !== 'true'
  );
}
