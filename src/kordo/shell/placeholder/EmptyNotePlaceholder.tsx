/*
 * Draws what an empty note shows, an invitation to write and rows of shortcut buttons, into the
 * DOM element that the store names. Placeholder picks a layout by editor mode and device, or shows
 * nothing while the assistant is open. The layouts fetch entries from ./entries and pass them to
 * Group, whose buttons run the entry's action. An entry for more hands the pressed element back to
 * useMoreMenu, which puts the menu beside it.
 */
import { lazy, type ReactNode, Suspense, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { noteBaseFontSize } from '../../base/looks/paragraphSpacing';
import { useStoreValue } from '../../base/store/useStoreValue';
import * as entries from './entries';
import { Group, Invitation, Title } from './parts';
import classes from './placeholder.module.css';
import { reportTemplatesEntrance } from './placeholderActions';

interface LayoutProps {
  /**
   * Placeholder turns an empty string or 0 into null as well. The desktop invitation then sets no
   * line height of its own, and the template row takes 30px.
   */
  lineHeight: string | number | null;
  aiMode: boolean;
  isMarker: boolean;
  isChinese: boolean;
}

/**
 * A function, so that the text is looked up while drawing and not when the module loads.
 */
const operations = () => kordoL10n.t('placeholder-copy-operations');

const AIPlaceholderMenu = lazy(() => import('../../ai/popover/AIPlaceholderMenu'));

/**
 * Serves only to keep the menu inside the window. It isn't passed on to the menu, so a change of
 * the menu's real width has to be repeated here.
 */
const menuWidth = 174;
const menuMargin = 20;

/** The menu that opens beside the assistant's last entry. */
function useMoreMenu(): { openMenu: (element: HTMLElement) => void; menu: ReactNode } {
  // Null means closed. The menu is only rendered, and its code only fetched, once there is a
  // place.
  const [place, setPlace] = useState<{ top: number; left: number } | null>(null);
  const openMenu = (element: HTMLElement) => {
    const { top, right } = element.getBoundingClientRect();
    // The furthest left edge that still leaves the margin. In a window 1000 wide that is 806: a
    // button ending at 900 would put the menu at 905, so it moves to 806, while one ending at 500
    // puts it at 505.
    const last = window.innerWidth - menuWidth - menuMargin;
    // The press that opens it must not count as one outside; a tap's click comes late.
    setTimeout(() => setPlace({ top, left: Math.min(right + 5, last) }), platform.getIsMobile() ? 300 : 0);
  };
  const menu = place && (
    <Suspense>
      <AIPlaceholderMenu
        view={getEditorInstance()?.view}
        style={{ ...place, zIndex: 100 }}
        menuName="placeholderMore"
        onClose={() => setPlace(null)}
      />
    </Suspense>
  );
  return { openMenu, menu };
}

function AIGroups({ isChinese, size }: { isChinese: boolean; size: number }) {
  const { openMenu, menu } = useMoreMenu();
  // The entry for writing comes first whatever the host lists, so there is at least one row.
  const all = [entries.aiWrite(), ...entries.aiScenarios(isChinese)];
  // With a size of 4, six entries make rows of four and two, and the entry for more joins the
  // second. Seven make four and three; three is no longer below the room, so it gets a row of its
  // own.
  const groups = entries.inGroups(all, size);
  const hasMore =
    platform.getIsMobile() || Array.isArray(editorConfig.getConfig().artificialIntelligence.placeholderMore);
  // Four to a row is full for it already at three.
  const room = Math.min(size, 3);
  return (
    <>
      <Title>{kordoL10n.t('qz ai')}</Title>
      {(hasMore ? entries.withLast(groups, entries.aiMore(openMenu), room) : groups).map(group => (
        <Group key={group[0].id} entries={group} />
      ))}
      {menu}
    </>
  );
}

/** The way to the assistant among other entries. */
function AIRow({ more = [] }: { more?: entries.PlaceholderEntry[] }) {
  const { openMenu, menu } = useMoreMenu();
  const { scenario } = editorConfig.getConfig().artificialIntelligence;
  // Here the configured scenarios decide, not placeholderMore as in AIGroups. The entry has no
  // visible text, only a label to be read out.
  const hasMore = platform.getIsMobile() || Object.keys(scenario ?? {}).length > 0;
  return (
    <>
      <Title>{kordoL10n.t('qz ai')}</Title>
      <Group entries={[entries.aiWrite(), ...more, ...(hasMore ? [entries.aiMore(openMenu, false)] : [])]} />
      {menu}
    </>
  );
}

/** The host counts how often the way to the templates is shown. */
function useTemplatesEntrance(isShown: boolean): void {
  // As an effect with this dependency it counts on mounting and when the flag turns true, not on
  // each redraw.
  useEffect(() => {
    if (isShown) reportTemplatesEntrance();
  }, [isShown]);
}

function DesktopPlaceholder({ lineHeight, aiMode, isMarker, isChinese }: LayoutProps) {
  const { helpMeWriteEnabled, aiPPTEnabled } = editorConfig.getConfig().artificialIntelligence;
  // Both the host's setting and the note's own mode are needed. When set, the panel appears even
  // for a marker, and the assistant's groups take the place of templates, files and the short
  // assistant row.
  const isAI = Boolean(helpMeWriteEnabled && aiMode);
  useTemplatesEntrance(!isAI);
  const lists = [entries.smartTable(), entries.bulletedList(), entries.numberedList()];
  // Half a line below the middle of the measure, plus a fixed 80 pixels. A line height of 1.5 on a
  // base size of 16 gives 24 / 2 + 80 = 92; without a line height it is 80.
  const top = (Number(lineHeight ?? 0) * noteBaseFontSize()) / 2 + 80;
  return (
    <>
      <Invitation style={{ lineHeight: lineHeight ?? undefined }}>
        {kordoL10n.t(isAI ? 'placeholder-ai' : 'placeholder-copy-kordo')}
      </Invitation>
      {(isAI || !isMarker) && (
        <div className={classes.panel} style={{ top }}>
          {isAI && <AIGroups isChinese={isChinese} size={4} />}
          {isAI && <hr className={classes.divider} />}
          {!isAI && !platform.getIsWeb() && <Group entries={[entries.templates()]} />}
          <Title>{operations()}</Title>
          <Group entries={lists} />
          {!isAI && <Group entries={[entries.files(), entries.audio(), entries.video()]} />}
          {!isAI && helpMeWriteEnabled && <AIRow more={aiPPTEnabled ? [entries.aiSlides()] : []} />}
        </div>
      )}
    </>
  );
}

function TemplateRow({ lineHeight }: Pick<LayoutProps, 'lineHeight'>) {
  // The row is a component of its own so that its mounting is what counts. The applet layout draws
  // no such row and reports nothing.
  useTemplatesEntrance(true);
  return (
    <div className={classes.templateRow}>
      <Invitation style={{ lineHeight: lineHeight ?? '30px' }}>
        {kordoL10n.t('placeholder-copy-mobile-kordo')}
      </Invitation>
      <Group entries={[entries.templates()]} />
    </div>
  );
}

function MobilePlaceholder({ lineHeight, aiMode, isMarker, isChinese }: LayoutProps) {
  const { mode, artificialIntelligence } = editorConfig.getConfig();
  const hasAI = artificialIntelligence.helpMeWriteEnabled && mode !== 'pagewell';
  // Asked before the applet and marker case, so a note in AI mode gets the assistant's groups
  // there too.
  if (hasAI && aiMode)
    return (
      <>
        <TemplateRow lineHeight={lineHeight} />
        <AIGroups isChinese={isChinese} size={2} />
      </>
    );
  // A marker gets the invitation alone; an applet also gets the rows below it.
  if (platform.getIsApplet() || isMarker)
    return (
      <>
        <Invitation style={{ lineHeight: '30px' }}>{kordoL10n.t('placeholder-mobile-applet')}</Invitation>
        {!isMarker && (
          <>
            <Title>{operations()}</Title>
            <Group entries={[entries.checkbox(), entries.todoList()]} />
            <Group entries={[entries.bulletedList('-applet'), entries.numberedList('-applet')]} />
            <Group entries={[entries.smartTable(), entries.image()]} />
          </>
        )}
      </>
    );
  return (
    <>
      <TemplateRow lineHeight={lineHeight} />
      <Title>{operations()}</Title>
      <Group entries={[entries.smartTable(), entries.bulletedList()]} />
      <Group entries={[entries.numberedList(), entries.files()]} />
      <Group entries={[entries.audio(), entries.video()]} />
      {hasAI && <AIRow />}
    </>
  );
}

function VoicePlaceholder() {
  return (
    <>
      <Title>{kordoL10n.t('placeholder-mobile-applet')}</Title>
      <Group entries={[entries.smartTable(), entries.bulletedList()]} />
      <Group entries={[entries.numberedList(), entries.files()]} />
    </>
  );
}

function Placeholder({ isMobile }: { isMobile: boolean }) {
  const note = useStoreValue(state => state.noteInformation);
  const isChinese = useStoreValue(state => state.client.isChinese);
  const isInsertMenuOpen = useStoreValue(state => state.insertMenu.show);
  const isAssistantOpen = useStoreValue(state => state.aiPopover.show);
  // The returns stand below the store hooks because React needs the same hooks in the same order
  // on each render. Voice mode comes first, so its rows stay even while the assistant is open.
  if (editorConfig.getConfig().mode === 'voice') return <VoicePlaceholder />;
  // On a phone the insert menu doesn't hide the placeholder. Returning null unmounts the layout:
  // an open menu for more is forgotten, and the templates entrance may count again when the layout
  // returns.
  if (isAssistantOpen || (!isMobile && isInsertMenuOpen)) return null;
  const Layout = isMobile ? MobilePlaceholder : DesktopPlaceholder;
  return (
    <Layout
      lineHeight={note.lineHeight || null}
      aiMode={note.aiMode}
      isMarker={note.contentClass === 'morvelin.marker'}
      isChinese={isChinese}
    />
  );
}

/** An empty note invites to write, and offers what many notes start with. */
export function EmptyNotePlaceholder() {
  const { visible, domContainer, isMobile = false } = useStoreValue(state => state.placeholder);
  // The portal changes only the place in the DOM. In React the placeholder stays a child of
  // PortalRoot, so an error while drawing reaches the boundary there.
  return visible && domContainer && createPortal(<Placeholder isMobile={isMobile} />, domContainer);
}
