import { commandOperations, receiveCalls } from '../../../common/trust/windowMessages';
import { isFromApp } from '../../gallery/localPages';

const operations = [...commandOperations, 'resolveDeleteTemplate', 'resolveUpdateTemplate'];

/** Lets the app drive the manager by messages. What an editor in the same page takes never gets here. */
export const receiveFrameMessages = (commands: object) => receiveCalls(isFromApp, operations, () => commands);
