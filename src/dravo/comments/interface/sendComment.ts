import { pageCommands } from '../../base/host/pageCommands';
import type { CommentRequest } from '../Comment';

/** The interface changes nothing itself. Answers whether the command has done it. */
export const sendComment = (request?: CommentRequest): boolean =>
  pageCommands().execCommand('comment', request) === true;
