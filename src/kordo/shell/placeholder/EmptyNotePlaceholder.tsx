import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { noteBaseFontSize } from '../../base/utils/paragraphSpacing';
import * as entries from './entries';
import { Group, Invitation, Title } from './parts';
import classes from './placeholder.module.css';
import { reportTemplatesEntrance } from './placeholderActions';

interface LayoutProps {
  lineHeight: string | number | null;
  aiMode: boolean;
  isMarker: boolean;
  isChinese: boolean;
}

const operations = () => kordoL10n.t('placeholder-copy-operations');

function AIGroups({ isChinese, size }: { isChinese: boolean; size: number }) {
  const all = [entries.aiWrite(), ...entries.aiScenarios(isChinese)];
  return (
    <>
      <Title>{kordoL10n.t('qz ai')}</Title>
      {entries.inGroups(all, size).map(group => (
        <Group key={group[0].id} entries={group} />
      ))}
    </>
  );
}

/** The host counts how often the way to the templates is shown. */
function useTemplatesEntrance(isShown: boolean): void {
  useEffect(() => {
    if (isShown) reportTemplatesEntrance();
  }, [isShown]);
}

function DesktopPlaceholder({ lineHeight, aiMode, isMarker, isChinese }: LayoutProps) {
  const { helpMeWriteEnabled, aiPPTEnabled } = editorConfig.getConfig().artificialIntelligence;
  const isAI = Boolean(helpMeWriteEnabled && aiMode);
  useTemplatesEntrance(!isAI);
  const lists = [entries.smartTable(), entries.bulletedList(), entries.numberedList()];
  const top = (Number(lineHeight ?? 0) * noteBaseFontSize()) / 2 + 80;
  return (
    <>
      <Invitation style={{ lineHeight: lineHeight ?? undefined }}>
        {kordoL10n.t(isAI ? 'placeholder-ai' : 'placeholder-copy-kordo')}
      </Invitation>
      {!isMarker && (
        <div className={classes.panel} style={{ top }}>
          {isAI && <AIGroups isChinese={isChinese} size={4} />}
          {!isAI && !platform.getIsWeb() && <Group entries={[entries.templates()]} />}
          <Title>{operations()}</Title>
          <Group entries={lists} />
          {!isAI && <Group entries={[entries.files(), entries.audio(), entries.video()]} />}
          {!isAI && helpMeWriteEnabled && (
            <>
              <Title>{kordoL10n.t('qz ai')}</Title>
              <Group entries={[entries.aiWrite(), ...(aiPPTEnabled ? [entries.aiSlides()] : [])]} />
            </>
          )}
        </div>
      )}
    </>
  );
}

function TemplateRow({ lineHeight }: Pick<LayoutProps, 'lineHeight'>) {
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
  if (hasAI && aiMode)
    return (
      <>
        <TemplateRow lineHeight={lineHeight} />
        <AIGroups isChinese={isChinese} size={2} />
      </>
    );
  return (
    <>
      <TemplateRow lineHeight={lineHeight} />
      <Title>{operations()}</Title>
      <Group entries={[entries.smartTable(), entries.bulletedList()]} />
      <Group entries={[entries.numberedList(), entries.files()]} />
      <Group entries={[entries.audio(), entries.video()]} />
      {hasAI && (
        <>
          <Title>{kordoL10n.t('qz ai')}</Title>
          <Group entries={[entries.aiWrite()]} />
        </>
      )}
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
  const mode = useStoreValue(state => (state.client as { mode?: string }).mode);
  const isInsertMenuOpen = useStoreValue(state => state.insertMenu.show);
  const isAssistantOpen = useStoreValue(state => state.aiPopover.show);
  if (mode === 'voice') return <VoicePlaceholder />;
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
  return visible && domContainer && createPortal(<Placeholder isMobile={isMobile} />, domContainer);
}
