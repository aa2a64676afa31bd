/*
 * Draws an audio node of a note as a frame with a header, a wave track and a list of marks. The
 * state from useRecording feeds the buttons, the wave and the two times, and useAudioMarks is
 * built on that same state, so it has to be called after it. Presses of the play and skip buttons
 * do nothing until the recording is ready; after that they act on the recording and are told to
 * reportAudio. The play, mark and skip buttons are made once as fragments, then placed in the body
 * and header on desktop or in a row of tools at the bottom on mobile.
 */
import { type MouseEvent, useRef } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { playerIcons, skipTime } from '../../../common/ui/player/playerIcons';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { isDevBuild } from '../../base/config/buildFlags';
import { platform } from '../../base/config/platform';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { kordoL10n } from '../../base/l10n/localizer';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { cancelRightPress, openContextMenu } from '../../base/widgets/chrome/blockMenus';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { requestAttachmentDisplay } from '../files/fileActions';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceTitle, sizeOf } from '../resources/ResourceTitle';
import { MoreButton, ResourceButton, type ResourceButtonProps } from '../resources/resourceButtons';
import { resourceIcons } from '../resources/resourceIcons';
import { UploadStatus } from '../resources/UploadStatus';
import { useRename } from '../resources/useRename';
import { audioMenus } from './audioMenus';
import { formatAudioTime } from './formatAudioTime';
import { MarkList } from './MarkList';
import { reportAudio } from './reportAudio';
import { useAudioMarks } from './useAudioMarks';
import { useRecording } from './useRecording';
import { Waveform } from './Waveform';
import './audio.css';

/** A press of Play that follows another this closely is the same press. */
const bounceTime = 100;

/**
 * One shape serves both icons: as an outline it offers to set a mark, filled with the text colour
 * it offers to take the current one away.
 */
const flag = 'M7 4.5h10v15l-5-4-5 4z';
const markIcon = defineIcon('audio-mark', `<path d="${flag}"/>`);
const unmarkIcon = defineIcon('audio-unmark', `<path d="${flag}" fill="currentColor"/>`);

/**
 * Who listens while writing a memo writes on in it. The field would close at the press, too, and the other memos move
 * away from under the pointer.
 */
function keepField(event: MouseEvent<HTMLElement>): void {
  const { target, currentTarget } = event;
  // An input counts only if it stands inside this block. Focus in the note's text or in another
  // block leaves the press alone.
  const isInField =
    document.activeElement?.matches('input') && currentTarget.contains(document.activeElement);
  // Preventing the default of a mouse press keeps the browser from moving the focus, yet the click
  // still follows, so the button or the wave works as usual.
  if (isInField && (target as Element).closest('button, .audio-wave')) event.preventDefault();
}

/**
 * By itself aria-disabled doesn't stop clicks in the browser, so toggle and skip check for
 * readiness as well.
 */
function AudioControlButton({ ready, ...button }: ResourceButtonProps & { ready: boolean }) {
  return (
    <TipTarget tip={platform.getIsMobile() ? undefined : kordoL10n.t(button.label)} delay={200}>
      <ResourceButton size={24} aria-disabled={!ready} {...button} />
    </TipTarget>
  );
}

/** A recording of the note: its bars, its buttons and its marks. */
export default function AudioBlockView(block: NodeViewProps) {
  const { node } = block;
  // Besides its name, viewAsAttachment decides here whether the marks are folded: true asks for a
  // folded list, and the list's button requests the opposite value.
  const { mime, filename, viewAsAttachment } = node.attrs;
  const editable = useCanWrite();
  const recording = useRecording(node);
  const marks = useAudioMarks(block, recording);
  // One rename state is shared by the title, the menus and the pencil, which is hidden while a
  // rename is going on.
  const rename = useRename(block);
  // A function, so that configuration and store are read when a menu is asked for and not once for
  // the life of the block.
  const menus = () => audioMenus(block, recording.pause, rename);
  const { ready, error, isPlaying } = recording;
  const isMobile = platform.getIsMobile();

  // Minus infinity lets the first press through, however early its time stamp is.
  const lastPress = useRef(Number.NEGATIVE_INFINITY);
  const toggle = ({ timeStamp }: { timeStamp: number }) => {
    // A dropped press doesn't renew lastPress. Of presses at 1000, 1060 and 1120, the second is
    // dropped and the third counts, being 120 after the first.
    if (!ready || timeStamp - lastPress.current < bounceTime) return;
    lastPress.current = timeStamp;
    if (isPlaying) recording.pause();
    else recording.play();
    // isPlaying is still the value of this render, from before the press, so it names what the
    // press did even though pause or play has already been called.
    reportAudio(
      isPlaying ? 'audio_playing_click_stop' : 'audio_playing_click_play',
      'play_pause_audio_audio',
    );
  };
  // Makes a handler for one direction. The place is asked from recording.now() at the press, not
  // taken from the time last drawn, and the sum is passed to moveTo without limits.
  const skip = (seconds: number, label: string) => () => {
    if (!ready) return;
    recording.moveTo(recording.now() + seconds);
    reportAudio(label, 'forward_backword_paly_audio');
  };
  // A mark at the very start has the time 0, so the test is against null and not for a truthy
  // value.
  const isOnMark = marks.currentRegion !== null;
  const playAndMark = (
    <>
      <AudioControlButton
        ready={ready}
        icon={isPlaying ? playerIcons.pause : playerIcons.play}
        label={isPlaying ? 'Pause' : 'Play'}
        onClick={toggle}
      />
      {editable && (
        <AudioControlButton
          ready={ready}
          icon={isOnMark ? unmarkIcon : markIcon}
          label={isOnMark ? 'audio unmark' : 'audio mark'}
          onClick={marks.toggle}
        />
      )}
    </>
  );
  const skips = (
    <>
      <AudioControlButton
        ready={ready}
        icon={playerIcons.back}
        label="audio back"
        onClick={skip(-skipTime, 'audio_playing_click_retreat')}
      />
      <AudioControlButton
        ready={ready}
        icon={playerIcons.forward}
        label="audio forward"
        onClick={skip(skipTime, 'audio_playing_click_forward')}
      />
    </>
  );
  // The classes loading and drawing can hold together, since readiness and the heights of the bars
  // are separate conditions. Without write access a right click opens no menu from here.
  return (
    <ResourceFrame
      block={block}
      classes={[
        'audio-block',
        isMobile && 'mobile',
        !ready && 'loading',
        !recording.waveData && 'drawing',
        error !== null && 'error',
      ]}
      menu={() => menus().hover}
      onMouseDown={event => {
        cancelRightPress(event);
        keepField(event);
      }}
      onContextMenu={event => editable && openContextMenu(event, menus().context)}
    >
      <div className="resource-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={32} />
        <ResourceTitle rename={rename} size={sizeOf(node)} />
        {isMobile ? (
          <MoreButton />
        ) : (
          <>
            {editable && !rename.isRenaming && (
              <ResourceButton
                icon={commonIcons.pencil}
                label="file menu rename"
                onClick={() => menus().rename?.()}
              />
            )}
            <UploadStatus node={node} />
            {skips}
          </>
        )}
      </div>
      <div className="audio-body">
        {!isMobile && playAndMark}
        <div ref={recording.waveBox} className="audio-track">
          {error ? (
            <div className="audio-error">
              <Icon icon={resourceIcons.warning} size={18} />
              {kordoL10n.t('audio error')}
              {isDevBuild && `:${error.message}`}
            </div>
          ) : (
            <Waveform recording={recording} marks={marks} />
          )}
          <div className="audio-times">
            <span>{formatAudioTime(recording.time)}</span>
            <span>{formatAudioTime(recording.duration)}</span>
          </div>
        </div>
      </div>
      {isMobile && (
        <div className="audio-tools">
          {playAndMark}
          {skips}
        </div>
      )}
      <MarkList
        marks={marks}
        editable={editable}
        isOpen={!viewAsAttachment}
        onToggle={() => requestAttachmentDisplay(block, !viewAsAttachment)}
      />
    </ResourceFrame>
  );
}
