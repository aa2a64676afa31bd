/*
 * Connects the outline's state in the store with the drawer that shows it, which first opens at
 * half the height.
 */
import { getEditorInstance } from '../base/editor/editorInstance';
import { kordoL10n } from '../base/l10n/localizer';
import { useStoreValue } from '../base/store/useStoreValue';
import { OutlineDrawer } from './OutlineDrawer';
import { OutlinePanel } from './OutlinePanel';
import './outlineSheet.css';

/** The note's headings on a phone. */
export function MobileOutlineSheet() {
  // The drawer also calls close after the store has folded the outline; the command is then
  // skipped, as it is only needed when the user closed the drawer.
  const { folded, tableContentData, currentPosAt } = useStoreValue(state => state.tableContentNavBar);
  return (
    <OutlineDrawer
      show={!folded}
      label={kordoL10n.t('Note Outline')}
      defaultTop={height => height / 2}
      close={() => folded || getEditorInstance()?.execCommand('tablecontent', false)}
    >
      {drawerTop => (
        <OutlinePanel tree={tableContentData} currentPosAt={currentPosAt} drawerTop={drawerTop} />
      )}
    </OutlineDrawer>
  );
}
