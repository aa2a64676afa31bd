/*
 * Draws the playback controls for a recording: play or pause, skips, a position slider and a speed
 * menu. The state lives in the `player` object: its values are drawn here, and each control calls
 * back into it. The audio element is handed over through `player.attach`, which ties the controls
 * to the actual sound.
 */
import { Icon } from '../../common/ui/icons/Icon';
import type { IconSymbol } from '../../common/ui/icons/iconSprite';
import { playerIcons, skipTime } from '../../common/ui/player/playerIcons';
import { translate } from '../texts/translate';
import { leaveKeys } from './leaveKeys';
import classes from './recording.module.css';
import { formatTime, type Recording } from './useRecording';

/**
 * Each speed serves as a React key, so the values must differ. The list has to contain 1, because
 * the menu starts with that value selected.
 */
const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2];

/**
 * The speed menu is uncontrolled: the browser keeps the selection, and `player` hears of changes
 * through `setSpeed`.
 */
export function AudioPlayer({ player, url }: { player: Recording; url: string | undefined }) {
  const { time, duration, isPlaying } = player;
  // A plain function and not a component: a component defined here would be a new type on each
  // render, and React would replace the buttons while the time advances.
  const button = (icon: IconSymbol, label: string, onClick: () => void) => (
    <button
      type="button"
      className={classes.control}
      aria-label={label}
      onMouseDown={leaveKeys}
      onClick={onClick}
    >
      <Icon icon={icon} size={24} />
    </button>
  );
  // Returns a handler, so the position is asked for at the click. `time` would be the value from
  // the last render and could lag behind the sound.
  const skip = (seconds: number) => () => player.moveTo(player.now() + seconds);
  // A duration of 0 would leave the slider without a range and cause a division by zero, so its
  // maximum becomes 1 and the filled part 0%. With 30 of 120 seconds played, the fill is 25%. The
  // value is capped at the duration in case the time runs slightly past it.
  return (
    <div className={classes.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: the transcript stands beside it. */}
      <audio ref={player.attach} src={url} preload="metadata" />
      {button(playerIcons.back, translate('meetingNote.backwardButton'), skip(-skipTime))}
      {button(
        isPlaying ? playerIcons.pause : playerIcons.play,
        translate(isPlaying ? 'player.pause' : 'player.play'),
        isPlaying ? player.pause : player.play,
      )}
      {button(playerIcons.forward, translate('meetingNote.forwardButton'), skip(skipTime))}
      <span className={classes.time}>{formatTime(time)}</span>
      <input
        type="range"
        className={classes.position}
        min={0}
        max={duration || 1}
        style={{ backgroundSize: `${duration ? (time / duration) * 100 : 0}% 4px, 100% 4px` }}
        step={0.1}
        value={Math.min(time, duration)}
        aria-label={translate('player.position')}
        aria-valuetext={formatTime(time)}
        onMouseDown={leaveKeys}
        onChange={event => player.moveTo(Number(event.target.value))}
      />
      <span className={classes.time}>{formatTime(duration)}</span>
      <select
        className={classes.speed}
        defaultValue={1}
        aria-label={translate('meetingNote.playbackSpeed')}
        onMouseDown={leaveKeys}
        onChange={event => player.setSpeed(Number(event.target.value))}
      >
        {speeds.map(speed => (
          <option key={speed} value={speed}>
            {speed === 1 ? translate('meetingNote.normalSpeed') : `${speed}x`}
          </option>
        ))}
      </select>
    </div>
  );
}
