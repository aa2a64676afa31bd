/*
 * Opens the bottom sheet that recolours, copies or deletes a callout on a phone. The callout is
 * looked up once, and its place is then kept, because the sheet stays open while the document may
 * change. The menu's actions, the sheet's `isGone` check and its right-hand button share that kept
 * place instead of the first position.
 */
import { Selection } from 'prosemirror-state';
import { platform } from '../base/config/platform';
import { copyByPlatform } from '../base/page/browsers';
import { hideMobileContainer, showMobileContainerWithData } from '../base/store/actions';
import { dispatchToStore } from '../base/store/editorStore';
import { type BlockPlace, blockAt, selectBlock } from '../base/views/blockActions';
import { MobileComponentKeys } from '../base/widgets/MobileComponentKeys';
import { colorCallout, copyCallout, deleteCallout, keepCallout } from './calloutActions';
import { type CalloutColor, calloutColorOf } from './calloutColors';

const hideSheet = () => dispatchToStore(hideMobileContainer());

/**
 * The colours and the marked one are settled when the sheet opens; an unknown or missing id marks
 * the first colour of the palette.
 */
function menuOf(place: BlockPlace, bgColorId: string | null, isDark: boolean) {
  const { colors, current } = calloutColorOf(bgColorId, isDark);
  return [
    {
      type: 'calloutColor',
      label: 'Callout Background',
      colors,
      selectedId: current.id,
      action(id: string, _color: string, label: CalloutColor['label']) {
        // Choosing a colour leaves the sheet open, so several can be tried in turn; the callout is
        // selected again after each change. Copying and deleting close the sheet.
        colorCallout(place, { id, label });
        selectBlock(place);
      },
    },
    { type: 'divider', extraStyle: { borderTop: `0.5px solid ${isDark ? '#525256' : '#e6e6e6'}` } },
    {
      type: 'item',
      label: 'convert menu copy',
      action() {
        copyCallout(place, copyByPlatform);
        hideSheet();
      },
    },
    {
      type: 'item',
      label: 'convert menu del',
      action() {
        deleteCallout(place);
        hideSheet();
      },
    },
  ];
}

/** The callout's menu on a phone: a sheet at the bottom, with the callout in view above it. */
export function openCalloutMobileMenu({ view, getPos }: BlockPlace, isDark: boolean): void {
  const found = blockAt({ view, getPos });
  if (!found || !platform.getIsMobile()) return;
  // From here on `place` stands in for `getPos`: its position is asked for anew at each use, and
  // undefined tells that the callout is gone.
  const place = keepCallout(view, found.pos);
  view.dom.blur();
  selectBlock(place);
  const menu = menuOf(place, found.node.attrs.bgColorId, isDark);
  const element = view.nodeDOM(found.pos);
  // `nodeDOM` may give null or a node that is no element; then the page just doesn't scroll.
  if (element instanceof HTMLElement)
    window.scrollTo({ left: 0, top: element.offsetTop, behavior: 'smooth' });
  dispatchToStore(
    showMobileContainerWithData({
      title: '',
      type: 'half',
      fromModule: 'callout',
      isGone: () => place.getPos() === undefined,
      name: MobileComponentKeys.mobileMenusComponent,
      mapStateToProps: state => ({
        menu,
        darkmodeEnabled: state.client.darkmode,
        client: platform.getClient(),
      }),
      rightButtonConfig: {
        text: '',
        handler() {
          // The callout may have moved or gone since the sheet opened, so it is looked up again;
          // if it is gone, the sheet closes and the selection stays.
          const left = blockAt(place);
          if (left) {
            // The last position inside the callout, just before its closing token: at position 10
            // with size 8 that is 17. Searching backwards from there puts the caret at the end of
            // the last text instead of behind the callout.
            const end = view.state.doc.resolve(left.pos + left.node.nodeSize - 1);
            view.dispatch(view.state.tr.setSelection(Selection.near(end, -1)));
          }
          hideSheet();
        },
      },
    }),
  );
}
