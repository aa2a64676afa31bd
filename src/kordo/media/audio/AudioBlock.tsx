/*
 * Shows a recording as a block with a waveform, its times and marks along it. usePlayer copies the
 * state of an audio element into React at the element's events, so the buttons just act on the
 * element and the display follows. The waveform's data, and a length known to the host, are read
 * from the store under the recording's hash. Marks live in the node's attributes: a change writes
 * the whole list, and the next render decodes it. Which mark is active or being edited is local
 * state, and a mark is identified by its time.
 */
import { type MouseEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { deployment } from '../../../common/deployment';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { showContextMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { requestAttachmentDisplay } from '../files/fileActions';
import { asContextMenu, mediaMenuItems } from '../resources/mediaMenu';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceStatus, ResourceTitle, setNodeAttrs, useRename } from '../resources/ResourceTitle';
import { resourceIcons } from '../resources/resourceIcons';
import { requestAudioDuration, requestAudioWaveData } from './audioDataRequests';
import { type AudioMark, decodeMarks, encodeMarks, markTime } from './audioMarks';
import { formatAudioTime } from './formatAudioTime';
import { MarkList } from './MarkList';
import { Waveform } from './Waveform';
import './audio.css';

const icons = {
  play: defineIcon('audio-play', '<path d="M8 5.500l11 6.500-11 6.500z"/>'),
  pause: defineIcon('audio-pause', '<path d="M8.500 5.500v13M15.500 5.500v13"/>'),
  back: defineIcon('audio-back', '<path d="M5 5v5h5M5.500 10a7.500 7.500 0 11-1 4"/>'),
  forward: defineIcon('audio-forward', '<path d="M19 5v5h-5M18.500 10a7.500 7.500 0 101 4"/>'),
  mark: defineIcon('audio-mark', '<path d="M7 4.500h10v15l-5-4-5 4z"/>'),
};
const skipTime = 15;
const transcribable = ['.mp3', '.wav', '.m4a', '.amr', '.wma'];

/**
 * The extension is compared with its dot and in any case, so ".MP3" passes and "mp3" doesn't. The
 * web client, one environment flag and the international host rule transcription out whatever the
 * format.
 */
function canTranscribe(ext: string, serviceHost: string): boolean {
  const isInternational = serviceHost.includes(deployment.internationalDomain);
  if (platform.getIsWeb() || editorConfig.getConfig().env.isSabrotel || isInternational) return false;
  return transcribable.includes(ext.toLowerCase());
}

/** From 17.4 on the system's web view leaves a recording's length to the host. */
function hostKnowsDuration(): boolean {
  const [major = 0, minor = 0] = editorConfig.getConfig().env.osVersion.split('.').map(Number);
  return platform.getIsIos() && major >= 17 && minor >= 4;
}

/** Plays a recording, and follows it. */
function usePlayer(address: string, hostDuration: number | null) {
  // One element for the life of the component; a new one at each render would lose the playback.
  const audio = useMemo(() => new Audio(), []);
  const [state, setState] = useState({ time: 0, duration: 0, isPlaying: false, hasFailed: false });
  useEffect(() => {
    // The whole state is read from the element at every event, so nothing has to be kept in step
    // by hand. A finished recording shows time 0 again, and a length that is still NaN or infinite
    // counts as 0, meaning unknown.
    const follow = () =>
      setState({
        time: audio.ended ? 0 : audio.currentTime,
        duration: Number.isFinite(audio.duration) ? audio.duration : 0,
        isPlaying: !audio.paused && !audio.ended,
        hasFailed: audio.error !== null,
      });
    const events = 'loadedmetadata durationchange timeupdate play pause ended seeked error'.split(' ');
    // The listeners are in place before the source is set, so that no event of the new recording
    // is missed.
    for (const event of events) audio.addEventListener(event, follow);
    audio.preload = 'metadata';
    audio.src = address;
    // Runs when the address changes and on unmounting. The listeners go first, so that stopping
    // the element sets no more state; without a source, load() then makes it let go of the old
    // recording.
    return () => {
      for (const event of events) audio.removeEventListener(event, follow);
      audio.pause();
      audio.removeAttribute('src');
      audio.load();
    };
  }, [audio, address]);
  // The element's own length comes first, the host's fills in while that is unknown, and 0 means
  // that neither is there yet.
  const duration = state.duration || hostDuration || 0;
  const seek = (time: number) => {
    // Without a length there is no range to seek in, so the call is ignored. Otherwise the time is
    // kept within the recording: 15 seconds back from 5 gives -10, which becomes 0.
    if (duration) audio.currentTime = Math.min(Math.max(time, 0), duration);
  };
  // The length replaces the one from the state, so that a recording whose length just the host
  // knows is ready too.
  return { ...state, duration, isReady: duration > 0 && !state.hasFailed, audio, seek };
}

export function AudioBlockView(block: NodeViewRecord) {
  const { node, view, getPos } = block;
  const { hash, url, src, reference, mime, filename, marks: stored, viewAsAttachment } = node.attrs;
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const dark = useStoreValue(storeSelectors.isDarkmodeEnabled);
  const peaks = useStoreValue(({ audio }) => audio.waveMap[hash]?.data) as number[] | null | undefined;
  const hostDuration = useStoreValue(({ audio }) => audio.durationMap[hash] ?? null);
  const serviceHost = useStoreValue(({ user }) => user?.serviceHost ?? '');
  const player = usePlayer(src || url, hostDuration);
  const rename = useRename(view, node, getPos);
  const marks = useMemo(() => decodeMarks(stored), [stored]);
  const [active, setActive] = useState<number | null>(null);
  const [editing, setEditing] = useState<number | null>(null);
  const lastMark = useRef(0);
  const isMobile = platform.getIsMobile();
  const t = (key: string) => kordoL10n.t(key);
  const resource = { hash, url, reference };
  const report = (onMobile: string, onDesktop: string) =>
    isMobile ? analyticsHelper(onMobile, 'note_editor_block') : analyticsHelper(onDesktop, 'block_selection');

  const lastAddress = useRef('');
  // The callback stays the same while the recording does. It takes the three values themselves,
  // since the resource object is new at each render and would change it every time.
  const askForBars = useCallback(
    (width: number) => {
      // True once the block has asked for one address and now asks for another; the first request
      // and those for a new width of the same recording give false.
      const isOther = lastAddress.current !== '' && lastAddress.current !== url;
      lastAddress.current = url;
      requestAudioWaveData({ hash, url, reference }, width, isOther);
    },
    [hash, url, reference],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each recording.
  useEffect(() => {
    if (hostKnowsDuration()) requestAudioDuration(resource);
  }, [hash, url]);

  // Writes the complete list to the node, so callers pass all marks that are to stay, not just the
  // changed one.
  const store = (list: readonly AudioMark[]) => setNodeAttrs(view, getPos, { marks: encodeMarks(list) });
  const toggle = () => {
    if (!player.isReady) return;
    // Reported before the player changes, as the event's name depends on whether this press stops
    // or starts it.
    report(
      player.isPlaying ? 'audio_playing_click_stop' : 'audio_playing_click_play',
      'play_pause_audio_audio',
    );
    // play() gives a promise that rejects when playback is refused or interrupted. That is
    // swallowed, because the display goes by the element's events and not by this call.
    if (player.isPlaying) player.audio.pause();
    else player.audio.play().catch(() => {});
  };
  const skip = (seconds: number) => {
    if (!player.isReady) return;
    player.seek(player.time + seconds);
    const onMobile = seconds < 0 ? 'audio_playing_click_retreat' : 'audio_playing_click_forward';
    report(onMobile, 'forward_backword_paly_audio');
  };
  const setMark = (event: MouseEvent) => {
    // A press less than a second after the last accepted one is dropped, so a double click doesn't
    // set a mark and remove it again. Dropped presses don't extend the wait: after one at 5000 ms,
    // 5600 is ignored and 6100 counts.
    if (event.timeStamp - lastMark.current < 1000) return;
    lastMark.current = event.timeStamp;
    report('audio_playing_click_tagbutton', 'tag_playing_audio_audio');
    if (!player.isReady) return;
    const time = markTime(player.time);
    // With an active mark the button removes that mark, wherever the player is. Otherwise it adds
    // one at the current time, unless a mark has that time already: two with the same time
    // couldn't be told apart.
    if (active !== null) {
      store(marks.filter(mark => mark.time !== active));
      setActive(null);
    } else if (!marks.some(mark => mark.time === time)) {
      store([...marks, { time, text: '' }]);
      // The new mark is active and open for editing at once, so its text can be entered directly.
      setActive(time);
      setEditing(time);
    }
  };
  const finishMark = (time: number, text: string) => {
    // Another mark may have been opened for editing by now; that one stays open.
    setEditing(current => (current === time ? null : current));
    setActive(null);
    report('audio_playing_click_entertext', 'save_audio_annotation_audio');
    // Looks the mark up in the document as it is now, not as last rendered. If it has been removed
    // in the meantime, or its text is the same, nothing is written.
    const mark = decodeMarks(view.state.doc.nodeAt(getPos() ?? 0)?.attrs.marks).find(m => m.time === time);
    if (mark && mark.text !== text) store(marks.map(m => (m.time === time ? { time, text } : m)));
  };

  const items = mediaMenuItems(block, () => player.audio.pause(), rename.start);
  const offersText = canTranscribe(rename.ext, serviceHost);
  const onContextMenu = (event: MouseEvent) => {
    // In a read-only note the event goes on untouched, so the browser's own menu can open.
    if (!editable) return;
    event.preventDefault();
    event.stopPropagation();
    const { preview, copy, rename: renaming, download, library, audioToText, delete: remove } = items;
    const menus = asContextMenu([
      !platform.getIsWin() && preview,
      copy,
      renaming,
      download,
      library,
      offersText && audioToText,
      remove,
    ]);
    dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
  };
  // Conditions that fail leave false in the list, and the filter takes this and null out before
  // the frame gets it.
  const hoverMenu = [
    !platform.getIsWin() && items.preview,
    offersText && items.audioToText,
    items.copy,
    items.download,
    items.library,
    items.delete,
    ...commentMenuItem({ view, getPos }),
  ].filter(item => item !== null && item !== false);

  // The button is marked as disabled for assistive technology but still gets focus and clicks,
  // which is why the handlers check isReady themselves.
  const button = (name: string, icon: typeof icons.play, onClick: (event: MouseEvent) => void) => (
    <TipTarget tip={isMobile ? undefined : name}>
      <button
        type="button"
        className="audio-button"
        aria-label={name}
        aria-disabled={!player.isReady}
        onClick={onClick}
      >
        <Icon icon={icon} size={20} />
      </button>
    </TipTarget>
  );
  const playButton = button(t('Play'), player.isPlaying ? icons.pause : icons.play, toggle);
  // Readers who can't edit get no mark button. The label tells which of its two actions a press
  // would take.
  const markButton =
    editable && button(t(active === null ? 'audio mark' : 'audio unmark'), icons.mark, setMark);
  const skipButtons = (
    <>
      {button(`-${skipTime}s`, icons.back, () => skip(-skipTime))}
      {button(`+${skipTime}s`, icons.forward, () => skip(skipTime))}
    </>
  );
  // Choosing the active mark again just deselects it and leaves the playback where it is; another
  // one is sought and becomes active.
  const jumpTo = ({ time }: AudioMark) => {
    if (!player.isReady) return;
    if (active !== time) player.seek(time);
    setActive(active === time ? null : time);
  };
  return (
    <ResourceFrame block={block} className="audio-block" menu={hoverMenu} onContextMenu={onContextMenu}>
      <div className="audio-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={28} />
        <ResourceTitle rename={rename} />
        <ResourceStatus node={node} />
        {isMobile ? (
          <button type="button" data-attachment-menu="true" className="audio-button" aria-label={t('More')}>
            ⋯
          </button>
        ) : (
          <>
            {editable && !rename.isRenaming && (
              <button
                type="button"
                className="audio-button"
                aria-label={t('file menu rename')}
                onClick={items.rename.action}
              >
                <Icon icon={resourceIcons.edit} size={16} />
              </button>
            )}
            {skipButtons}
          </>
        )}
      </div>
      <div className="audio-body">
        {!isMobile && playButton}
        {!isMobile && markButton}
        {player.hasFailed ? (
          <span className="audio-error">
            <Icon icon={resourceIcons.warning} size={18} /> {t('audio error')}
          </span>
        ) : (
          <Waveform
            peaks={peaks}
            progress={player.duration ? player.time / player.duration : 0}
            duration={player.duration}
            marks={marks}
            activeMark={active}
            dark={dark}
            onSeek={fraction => {
              // Seeking by hand leaves the chosen mark. If it stayed active, the next press of the
              // mark button would remove it instead of setting one at the new place.
              setActive(null);
              // The waveform reports a share of its length: 0.25 of a recording of 120 seconds
              // goes to second 30.
              player.seek(fraction * player.duration);
            }}
            onWidth={askForBars}
          />
        )}
      </div>
      <div className="audio-times">
        <span>{formatAudioTime(player.time)}</span>
        <span>{formatAudioTime(player.duration)}</span>
      </div>
      {isMobile && (
        <div className="audio-tools">
          {playButton}
          {markButton}
          {skipButtons}
        </div>
      )}
      <MarkList
        marks={marks}
        editing={editing}
        active={active}
        editable={editable}
        isOpen={viewAsAttachment === false}
        onToggle={() => requestAttachmentDisplay(node, getPos, viewAsAttachment === false)}
        onJump={jumpTo}
        onEdit={setEditing}
        onDone={finishMark}
        onDelete={time => store(marks.filter(mark => mark.time !== time))}
      />
    </ResourceFrame>
  );
}
