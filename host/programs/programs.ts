import { clip } from './clip/clip';
import { knowledgeGraph, noteLinks } from './graph/graph';
import { kordo } from './kordo';
import { messages } from './messages/messages';
import type { HostProgram } from './program';

export const programs: HostProgram[] = [kordo, messages, clip, knowledgeGraph, noteLinks];
