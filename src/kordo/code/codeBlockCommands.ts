/*
 * Commands that change, read or copy one code block, which is named by a position in the value and
 * not by the selection. They look it up with `toldBlock` and tell a failure by what they return.
 * The two that change settings dispatch first and remember the settings after that, so a refused
 * call leaves nothing remembered.
 */
import { getLogger } from '../../common/log/loggers';
import type { CodeBlockMeta } from '../base/blocks/codeBlockMeta';
import { changeCodeBlock, rememberCodeBlockSettings } from '../base/blocks/codeBlocks';
import type { CommandModule } from '../base/commands/commandModule';
import { toldBlock } from '../base/document/toldBlocks';
import { copyBlock } from '../base/views/blockActions';

const log = getLogger('codeblock');

export const codeBlockSettingCommand: CommandModule<{ pos: number } & Partial<CodeBlockMeta>> = {
  execCommand({ value, state: { doc, tr }, dispatch }) {
    const block = toldBlock(doc, value?.pos);
    // A dry run only answers whether a block is there, and logs nothing.
    if (!dispatch) return !!block;
    if (!value || !block?.node.attrs.meta) {
      log.error('execCommand("codeblockSetting") 失败', 'no code block there');
      return false;
    }
    dispatch(changeCodeBlock(tr, block.pos, block.node, value));
    rememberCodeBlockSettings(value);
    return true;
  },
};

export const languageSelectCommand: CommandModule<{ pos: number; language?: string }> = {
  execCommand({ value, state: { doc, tr }, dispatch }) {
    if (!dispatch) return true;
    const block = toldBlock(doc, value?.pos);
    if (!block?.node.attrs.meta || !value?.language) return false;
    const change = { lang: value.language };
    dispatch(changeCodeBlock(tr, block.pos, block.node, change));
    rememberCodeBlockSettings(change);
    return true;
  },
};

export const codeBlockContentCommand: CommandModule<{ pos: number }> = {
  queryCommandValue({ value, state: { doc } }) {
    try {
      if (!value) throw new TypeError('no position');
      const block = toldBlock(doc, value.pos);
      // `null` says that there is no block, while the `false` below stands for an error, a missing
      // value among them.
      if (!block) return null;
      const span = document.createElement('span');
      // Set as text and read back as HTML, the code comes out escaped: a `<` in it becomes `&lt;`
      // and not the start of an element.
      span.textContent = block.node.textContent;
      return span.outerHTML;
    } catch (error) {
      log.error('queryCommandValue("codeBlockContent") 失败', error);
      return false;
    }
  },
};

export const copyCodeBlockCommand: CommandModule<{ pos: number }> = {
  execCommand({ value, state: { doc }, dispatch, view }) {
    const block = toldBlock(doc, value?.pos);
    if (!block) return false;
    if (!dispatch) return true;
    try {
      copyBlock({ view, getPos: () => block.pos });
      return true;
    } catch (error) {
      log.error('execCommand("copyCodeblock") 失败', error);
      return false;
    }
  },
};
