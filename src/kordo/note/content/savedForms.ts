import type { Node } from 'prosemirror-model';
import type { Doc } from 'yjs';
import { ChangeState } from '../../base/editor/ChangeState';
import { sharedDocumentCodec } from '../../base/editor/sharedDocuments';
import { editorStore } from '../../base/store/editorStore';
import { bytesToBase64 } from '../../base/text/base64';
import { getVQML } from '../../base/vqml/vqmlWriter';

const encode = (doc?: Doc) => (doc ? bytesToBase64(sharedDocumentCodec().encode(doc)) : undefined);

/** A real-time note's shared documents, as texts that the host can keep. */
export function encodedDocs(): { yDoc?: string; commentYDoc?: string } {
  const { realtime } = editorStore.getState().noteInformation;
  if (!realtime) return {};
  return { yDoc: encode(realtime.noteDoc), commentYDoc: encode(realtime.commentYDoc) };
}

/** A shared note that has just been opened is as the host keeps it. */
export function initSharedForms(): void {
  const { yDoc = '', commentYDoc = '' } = encodedDocs();
  const state = ChangeState.getInstance();
  state.initYDocString(yDoc);
  state.initCommentYDocString(commentYDoc);
}

/** One that is shared from here the host has yet to save, with what was written in it before. */
export function initConvertedForms(): void {
  const state = ChangeState.getInstance();
  state.initYDocString('');
  state.initCommentYDocString(encode(editorStore.getState().noteInformation.realtime?.commentYDoc) ?? '');
}

export const markupOf = (doc: Node): string => getVQML(doc, doc.type.schema);
