import { useMemo } from 'react';
import { useSelector } from 'react-redux';
import { Editor as Slates } from 'slate';
import { ReactEditor } from 'slate-react';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { PLATFORM } from '../../base/pageConstants';
import { isMobile } from '../../base/platform';
import { Editor } from '../../base/richText/Editor';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { NODE_CONTENT_CLASSNAME } from '../constants';
import { itemKeys, takeOverInput } from '../editing/itemKeys';
import { closeText, openText } from '../editing/openText';
import { i18n } from '../i18n';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { elementOfNode } from '../tree/shownNodes';
import { onFormatMenu } from './onFormatMenu';
import { useSettings } from './settings';

/** At once, so that no key typed meanwhile gets lost. */
function focusEnd(editor: RichTextEditor): void {
  const end = Slates.end(editor, []);
  editor.selection = { anchor: end, focus: end };
  ReactEditor.focus(editor);
}

/** Edits a node's text in its row. */
export function NodeEditor({ data }: { data: MindMapNode }) {
  const { platform, edition } = useSettings();
  const { id } = data;
  const hasAI = useSelector((state: OutlineState) => state.aiConfig?.helpMeWriteEnabled === true);
  const isLight = useSelector((state: OutlineState) => state.theme === 'light');
  const isRoot = appStore.getState().data.id === id;
  const options = useMemo(
    () => ({
      customHotkeys: itemKeys(id, edition),
      onMountEditor(editor: RichTextEditor) {
        takeOverInput(id, editor, edition);
        openText(id, editor);
        focusEnd(editor);
        elementOfNode(id)?.firstElementChild?.scrollIntoView({ block: 'nearest' });
      },
    }),
    [id, edition],
  );
  return (
    <div id="outline__textarea" className={NODE_CONTENT_CLASSNAME}>
      <Editor
        initialValue={data.html || (data.name ? `<p>${escapeMarkup(data.name)}</p>` : '')}
        placeholder={i18n.getString(isRoot ? 'Node.centralTopic' : 'Node.newNode')}
        noteMode="outline"
        theme={isLight ? 'light' : 'dark'}
        platform={platform}
        showHoverMenu={!isMobile(platform)}
        onPaste={event => {
          // The host pastes, with what it knows of the clipboard.
          if (platform !== PLATFORM.ANDROID) event.preventDefault();
        }}
        onUnmountEditor={closeText}
        onMenuClick={onFormatMenu}
        showAI={hasAI}
        {...options}
      />
    </div>
  );
}
