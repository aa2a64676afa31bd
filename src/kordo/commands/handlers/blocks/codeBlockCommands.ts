/*
 * Commands behind a code block's controls: change its settings or language, read its content, copy
 * it. They find the block by the position in `value`, which is checked before use. Both changing
 * commands merge the new values into the block's attributes, dispatch that as one step and then
 * store the choice in `localStorage`.
 */
import type { Node } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { CommandModule } from '../../../base/commands/commandModule';
import { getLogger } from '../../../base/log/logging';
import { CodeBlockStorageKeys, isOldLang } from '../../../base/schema/codeBlockMeta';
import { copyByPlatform } from '../../../base/utils/browserUtils';
import { SetAttrsStep } from '../../../base/views/SetAttrsStep';

const log = getLogger('codeblock');

/** The node that starts at the position which the block's toolbar gives. */
function nodeAt(doc: Node, pos: unknown): Node | null {
  // `resolve` throws outside the document, so the range is checked first. At the end of a parent
  // there is no node after the position, and the result is null.
  return typeof pos === 'number' && pos >= 0 && pos <= doc.content.size ? doc.resolve(pos).nodeAfter : null;
}

/**
 * Other keys of a command's value, such as `pos`, don't get into the block's `meta`.
 */
const settings = ['lang', 'theme', 'title', 'lineWrap', 'showLine'] as const;

function withSettings(node: Node, value: Record<string, unknown>): Node['attrs'] {
  // `undefined` means not given. False and empty strings count as given, so that a switch can be
  // turned off.
  const given = settings.filter(name => value[name] !== undefined);
  const meta = { ...node.attrs.meta, ...Object.fromEntries(given.map(name => [name, value[name]])) };
  // Only a language that has an old counterpart changes `codeblockLanguage`; otherwise the
  // attribute keeps its former value.
  const old = isOldLang(value.lang);
  return { ...node.attrs, meta, codeblockLanguage: old ? old.alias : node.attrs.codeblockLanguage };
}

/** New code blocks start with what was chosen last. */
function remember(value: Record<string, unknown>): void {
  for (const [name, key] of Object.entries(CodeBlockStorageKeys)) {
    // Storage holds strings, so false is kept as the text "false".
    if (value[name] !== undefined) localStorage.setItem(key, String(value[name]));
  }
}

export const codeBlockSettingCommand: CommandModule = {
  execCommand(_name, value, { doc, tr }, dispatch) {
    const node = nodeAt(doc, value?.pos);
    if (!dispatch) return !!node;
    // A node without `meta` isn't taken for a code block.
    if (!node?.attrs.meta) {
      log.error('execCommand("codeblockSetting") 失败', 'no code block there');
      return false;
    }
    dispatch(tr.step(new SetAttrsStep(value.pos, withSettings(node, value))));
    // Comes after the dispatch: a step that fails throws, and the stored choice stays as it was.
    remember(value);
    return true;
  },
};

export const languageSelectCommand: CommandModule = {
  execCommand(_name, value, { doc, tr }, dispatch) {
    if (!dispatch) return true;
    const node = nodeAt(doc, value?.pos);
    if (!node?.attrs.meta || !value.language) return false;
    const change = { lang: value.language };
    dispatch(tr.step(new SetAttrsStep(value.pos, withSettings(node, change))));
    remember(change);
    return true;
  },
};

export const codeBlockContentCommand: CommandModule = {
  queryCommandValue(_name, value, { doc }) {
    try {
      const node = nodeAt(doc, value.pos);
      if (!node) return null;
      const span = document.createElement('span');
      // Set as text and read back as markup, the code comes out escaped: a less-than sign becomes
      // an entity. The result is null without a node, and false when something throws, as a
      // missing `value` does.
      span.textContent = node.textContent;
      return span.outerHTML;
    } catch (error) {
      log.error('queryCommandValue("codeBlockContent") 失败', error);
      return false;
    }
  },
};

export const copyCodeBlockCommand: CommandModule = {
  execCommand(_name, value, { doc, tr }, dispatch) {
    if (!nodeAt(doc, value?.pos)) return false;
    if (!dispatch) return true;
    try {
      // The block is selected as a whole before the copy starts, and this selection stays
      // afterwards.
      dispatch(tr.setSelection(NodeSelection.create(doc, value.pos)));
      copyByPlatform();
      return true;
    } catch (error) {
      log.error('execCommand("copyCodeblock") 失败', error);
      return false;
    }
  },
};
