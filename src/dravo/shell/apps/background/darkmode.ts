import { browserChecks } from '../../../../common/dom/browserChecks';
import type { Editor } from '../../../base/editor/Editor';
import { EventType } from '../../../base/field/eventTypes';
import { selectRange } from '../../../base/range/rangePoints';
import { setDarkmode } from '../../../base/store/actions';
import { isDarkmodeEnabled } from '../../../base/store/dravoStoreSelectors';
import { dispatch } from '../../../base/store/pageStore';
import type { BackgroundModule } from '../BackgroundApp';

/** False: the page is so already. */
function switchTo(on: boolean): boolean {
  if (on === isDarkmodeEnabled()) return false;
  document.body.classList.toggle('darkMode', on);
  document.documentElement.dataset.theme = on ? 'dark' : 'light';
  dispatch(setDarkmode(on));
  return true;
}

/** Where one has just deleted, the browser would write on in the colour that the text had: now one can hardly see it. */
function forgetWrittenColour(editor: Editor): void {
  const caret = editor.getRange();
  if (!caret?.collapsed || !editor.isFocused() || editor.context.isComposing) return;
  document.getSelection()!.removeAllRanges();
  selectRange(caret);
}

/**
 * The note changes its colours where it stands. Loaded anew, it would lose its caret, its history, what is
 * revealed of its encrypted text, and that it has changes which the host hasn't read.
 */
export const darkmode: BackgroundModule = {
  initialize(config) {
    if (typeof config.darkmode === 'boolean') switchTo(config.darkmode);
  },
  execCommand(value, mediator) {
    if (!browserChecks.cssVariablesSupported) return false;
    if (!switchTo(value === true || value === 'true')) return true;
    const editor = mediator.getEditor('dravo') as Editor | undefined;
    const stood = editor?.life.stands;
    const recolour = () => editor?.undoRedo?.followDarkmode();
    if (editor?.realtime) editor.realtime.change('own looks', recolour);
    else recolour();
    if (editor) forgetWrittenColour(editor);
    // To the host, the note has been loaded in its new colours.
    if (stood) editor.dispatchEvent(EventType.CONTENT_LOADED);
    return true;
  },
  queryCommandValue: () => isDarkmodeEnabled(),
  queryCommandEnabled: () => browserChecks.cssVariablesSupported,
};
