import { clip } from './clip/clip';
import { kordo } from './kordo';
import { messages } from './messages/messages';
import type { HostProgram } from './program';

export const programs: HostProgram[] = [kordo, messages, clip];
