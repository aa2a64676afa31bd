/*
 * Shows the time and page of one marked passage and passes two requests to the host: to set the
 * page, and to share. The passage's `guid` ties the footer to its lines, which are gathered from
 * the document only when sharing. Write access governs the page button, while platform and recycle
 * bin govern the share button.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { Icon } from '../../common/ui/icons/Icon';
import { defineIcon } from '../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { platform } from '../base/config/platform';
import { useCanWrite } from '../base/editor/useCanWrite';
import { HostNotifier } from '../base/host/hostNotifier';
import { kordoL10n } from '../base/l10n/localizer';
import { markerKind, markerPayload } from '../base/schema/markerGroupFinder';
import type { MarkerKindName, MarkerPayload } from '../base/schema/markerSummaryCodec';
import { useStoreValue } from '../base/store/useStoreValue';

const shareIcon = defineIcon(
  'icon-marker-share',
  '<path d="M12 15V4M8 7.500L12 3.500l4 4M6 11.500H5v8.500h14v-8.500h-1"/>',
);

/** The lines of one kind in a group. */
function textOf(doc: Node, guid: string | undefined, kind: MarkerKindName): string {
  // Lines are kept in document order, and the result is an empty string if none match. The walk
  // goes through nested blocks but stops at text blocks, whose inline content needs no visit.
  const lines: string[] = [];
  doc.descendants(node => {
    if (markerKind(node) === kind && markerPayload(node)?.guid === guid) lines.push(node.textContent);
    return !node.isTextblock;
  });
  return lines.join('\n');
}

interface ExperienceFooterProps extends MarkerPayload {
  view: EditorView;
}

/** The last line of a marked passage: when it was marked, the page in the book, and a button to share it. */
export function ExperienceFooter({ pageNum, time, guid, view }: ExperienceFooterProps) {
  const editable = useCanWrite();
  // Without a book cover this is undefined, so the share button is not hidden on its account.
  const inRecycleBin = useStoreValue(state => state.bookCover?.inRecycleBin);
  const isDesktopApp = platform.getIsMac() || platform.getIsWin();
  // A missing page and 0 both become an empty string, which shows the prompt to set one.
  const page = pageNum || '';
  const setPage = () => {
    // Repeats the button's `disabled` condition, so nothing is sent without write access whichever
    // way this is called.
    if (!editable) return;
    HostNotifier.send('setpagenum', { pageNum: page, guid });
    analyticsHelper('', 'page_button', 'qz_marker');
  };
  const share = () => {
    // Reads the state at the moment of the click, so text typed since the last render is shared
    // too.
    const { doc } = view.state;
    const bookText = textOf(doc, guid, 'bookFragment');
    const userText = textOf(doc, guid, 'userExperience');
    HostNotifier.send('tovrasilshare', { pageNum: page, guid, time, bookText, userText });
    analyticsHelper('', 'share_button', 'qz_marker');
  };
  return (
    <div className={`wrap ${editable ? '' : 'canNotEdit'}`} contentEditable={false}>
      <div className="headerLeft">
        <span className="date">{time}</span>
        <span className="seperator">·</span>
        <button
          type="button"
          className={`pageNum ${page ? '' : 'button'}`}
          disabled={!editable}
          onClick={setPage}
        >
          {page ? kordoL10n.t('Tovrasil.pageNum', { page }) : kordoL10n.t('Tovrasil.setPageNum')}
        </button>
      </div>
      {!inRecycleBin && !isDesktopApp && (
        <button
          type="button"
          className="shareWrap"
          aria-label={kordoL10n.t('Tovrasil.share')}
          onClick={share}
        >
          <Icon icon={shareIcon} size={18} />
        </button>
      )}
    </div>
  );
}
