/*
 * Decides by file name, client and account whether a recording gets the text symbol, both when
 * compactTile draws it and when AttachmentListener tests a click on it.
 */
import { deployment } from '../../../common/deployment';
import type { Editor } from '../../base/editor/Editor';
import { isAudio } from './fileKinds';

/** Whether a recording can be turned into text. */
export function enable(filename: string | null | undefined, { config }: Editor): boolean {
  const { isBusiness, serviceHost = '' } = config.user;
  return (
    isAudio(filename) &&
    config.client === 'ios' &&
    !String(serviceHost).includes(deployment.internationalDomain) &&
    String(isBusiness) !== 'true'
  );
}
