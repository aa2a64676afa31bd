import type { CommandModule } from '../base/commands/commandModule';
import { toldBlock } from '../base/document/toldBlocks';
import { noteLives } from '../base/editor/noteLives';
import { asUpkeep } from '../base/editor/sharedMetas';
import {
  deleteResourceUploadProgress,
  setAudioDuration,
  setResourceUploadProgress,
} from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { SetAttrsStep } from '../base/views/SetAttrsStep';
import { setAudioWaveEntry } from './audio/audioDataRequests';

/** Sets one attribute of the resource at `pos` to what the host says. */
const attributeCommand = (
  attribute: string,
): CommandModule<{ pos: number; [attribute: string]: unknown }> => ({
  execCommand({ value, state: { tr, doc }, dispatch }) {
    if (!dispatch) return true;
    const block = toldBlock(doc, value?.pos);
    if (!value || !block) return false;
    tr.step(new SetAttrsStep(block.pos, { ...block.node.attrs, [attribute]: value[attribute] }));
    // No markup holds it: nothing to save, nothing to undo.
    dispatch(asUpkeep(tr));
    return true;
  },
});

export const playAudioCommand = attributeCommand('playing');
export const attachmentStatusCommand = attributeCommand('viewAsAttachment');

export const audioWaveDataCommand: CommandModule<{ hash: string; data?: number[] }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    if (!value) return false;
    setAudioWaveEntry(value.hash, { data: Array.isArray(value.data) ? value.data : null });
    return true;
  },
};

export const audioDurationCommand: CommandModule<{ hash: string; duration: number }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    if (!value) return false;
    dispatchToStore(setAudioDuration({ [value.hash]: value.duration }));
    return true;
  },
};

/** Names of attachments change in the note; the host's own renaming needs nothing here. */
export const renameAttachmentCommand: CommandModule = { execCommand: () => false };

export const uploadProgressCommand: CommandModule<{ hash?: string; progress?: unknown }> = {
  execCommand({ value, dispatch }) {
    const { hash, progress } = value ?? {};
    if (!dispatch || !hash || !(typeof progress === 'number' && progress >= 0)) return true;
    const forget = () => dispatchToStore(deleteResourceUploadProgress(hash));
    // Of an upload that ends while another note is open nobody is told: this one would show it as still on its way.
    if (!(hash in editorStore.getState().resource.uploadProgressMap)) noteLives.current.onEnd(forget);
    dispatchToStore(setResourceUploadProgress(hash, progress));
    if (progress === 100) setTimeout(forget, 1000);
    return true;
  },
};
