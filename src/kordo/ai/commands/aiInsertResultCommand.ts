/*
 * Puts answers that the host kept, as an object or as JSON text, back into the note. The request
 * they came from becomes the writer's previous one, which is where a later `aiContinue` starts.
 * The answers themselves are parsed into blocks and inserted through the helper.
 */
import type { EditorView } from 'prosemirror-view';
import { withoutNulls } from '../../../common/data/withoutNulls';
import { parseJson } from '../../../common/text/parseJson';
import type { CommandModule } from '../../base/commands/commandModule';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { answers } from '../answer/answers.carried';
import type { AIRequestInfo } from '../answer/answerTypes';
import { AIWriteStatus } from '../gateway/aiConstants';
import type { AIWriteRecord } from '../gateway/writeRecords';
import '../gateway/viewAIHelper';
import { isAIEnabled } from './isAIEnabled';

type KeptAnswer = Pick<AIWriteRecord, 'safeMessageText' | 'requestInfo'>;

interface KeptResult {
  blockList?: KeptAnswer[];
  prevRequestInfo?: AIRequestInfo | null;
}

function readResult(content: unknown): KeptResult {
  try {
    // The default for `safeMessageText` below fills in for undefined but not for null, which JSON
    // can carry.
    return withoutNulls(typeof content === 'string' ? parseJson(content) : content) ?? {};
  } catch {
    return {};
  }
}

function insertResult(view: EditorView, blockList: KeptAnswer[], input: unknown): void {
  // The question goes above the first answer only: input "ask" with the answers "old" and none
  // gives the texts "ask", "old", "" and "".
  const blocks = blockList.flatMap(({ safeMessageText = '', requestInfo }, index) => {
    const question = index === 0 && typeof input === 'string' ? input : '';
    return [question, safeMessageText].flatMap(text =>
      answers().parseAIMarkdownResult(text, requestInfo ?? undefined),
    );
  });
  if (!blocks.length) return;
  view.AIHelper?.insert(blocks);
  getEditorInstance()?.execCommand('virtualselection', true);
}

/** Inserts the answers that the host was handed earlier. */
export const aiInsertResultCommand: CommandModule<{
  content?: string;
  input?: unknown;
}> = {
  execCommand({ value, dispatch, view }) {
    if (dispatch && !isAIEnabled()) return false;
    const writer = view.AIHelper;
    const { blockList, prevRequestInfo } = readResult(value?.content);
    if (!writer || !view.editable) return false;
    if (!dispatch) return true;
    // An answer that is still being written goes on under its own name: it would take these blocks for its own.
    if (writer.status !== AIWriteStatus.Requesting) {
      writer.prevRequestInfo = prevRequestInfo ?? null;
      writer.requestId = prevRequestInfo?.requestId ?? null;
    }
    // This check comes after the writer has taken over the request, so a call without answers
    // returns false and has still replaced the previous request of an idle writer.
    if (!Array.isArray(blockList) || !blockList.length) return false;
    insertResult(view, blockList, value?.input);
    return true;
  },
};
