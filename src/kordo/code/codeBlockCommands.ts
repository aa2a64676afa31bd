import { NodeSelection } from 'prosemirror-state';
import { getLogger } from '../../common/log/loggers';
import type { CodeBlockMeta } from '../base/blocks/codeBlockMeta';
import { changeCodeBlock, rememberCodeBlockSettings } from '../base/blocks/codeBlocks';
import type { CommandModule } from '../base/commands/commandModule';
import { nodeAt } from '../base/document/findNodes';
import { copyByPlatform } from '../base/page/browsers';

const log = getLogger('codeblock');

export const codeBlockSettingCommand: CommandModule<{ pos: number } & Partial<CodeBlockMeta>> = {
  execCommand({ value, state: { doc, tr }, dispatch }) {
    const node = nodeAt(doc, value?.pos);
    if (!dispatch) return !!node;
    if (!value || !node?.attrs.meta) {
      log.error('execCommand("codeblockSetting") 失败', 'no code block there');
      return false;
    }
    dispatch(changeCodeBlock(tr, value.pos, node, value));
    rememberCodeBlockSettings(value);
    return true;
  },
};

export const languageSelectCommand: CommandModule<{ pos: number; language?: string }> = {
  execCommand({ value, state: { doc, tr }, dispatch }) {
    if (!dispatch) return true;
    const node = nodeAt(doc, value?.pos);
    if (!node?.attrs.meta || !value?.language) return false;
    const change = { lang: value.language };
    dispatch(changeCodeBlock(tr, value.pos, node, change));
    rememberCodeBlockSettings(change);
    return true;
  },
};

export const codeBlockContentCommand: CommandModule<{ pos: number }> = {
  queryCommandValue({ value, state: { doc } }) {
    try {
      if (!value) throw new TypeError('no position');
      const node = nodeAt(doc, value.pos);
      if (!node) return null;
      const span = document.createElement('span');
      span.textContent = node.textContent;
      return span.outerHTML;
    } catch (error) {
      log.error('queryCommandValue("codeBlockContent") 失败', error);
      return false;
    }
  },
};

export const copyCodeBlockCommand: CommandModule<{ pos: number }> = {
  execCommand({ value, state: { doc, tr }, dispatch }) {
    if (!value || !nodeAt(doc, value.pos)) return false;
    if (!dispatch) return true;
    try {
      dispatch(tr.setSelection(NodeSelection.create(doc, value.pos)));
      copyByPlatform();
      return true;
    } catch (error) {
      log.error('execCommand("copyCodeblock") 失败', error);
      return false;
    }
  },
};
