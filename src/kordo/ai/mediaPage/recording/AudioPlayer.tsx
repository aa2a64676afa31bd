/*
 * Draws the controls of a recording: jump buttons, play or pause, a position slider and a speed
 * list. It holds no state of its own: the player passed in supplies the ref and the event handlers
 * for the audio element, and the controls call that player's actions. The element's events then
 * update the player, which brings new times back here.
 */
import { Icon } from '../../../../common/ui/icons/Icon';
import { translate } from '../texts/translate';
import { mediaIcons } from './mediaIcons';
import classes from './recording.module.css';
import { formatTime, type Player } from './usePlayer';

const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2];
const jump = 15;

export function AudioPlayer({ player, url }: { player: Player; url: string | undefined }) {
  const { audio, events, currentTime, duration, isPlaying } = player;
  const button = (icon: typeof mediaIcons.play, label: string, onClick: () => void) => (
    <button type="button" className={classes.control} aria-label={label} onClick={onClick}>
      <Icon icon={icon} size={22} />
    </button>
  );
  // A duration that is not finite counts as 0. The slider then runs from 0 to 1 instead of having
  // an empty range, and its value is held at 0 because of the minimum with this end.
  const end = Number.isFinite(duration) ? duration : 0;
  return (
    <div className={classes.player}>
      <audio ref={audio} src={url} preload="metadata" {...events} />
      {button(mediaIcons.backward, translate('meetingNote.backwardButton'), () => player.moveBy(-jump))}
      {button(
        isPlaying ? mediaIcons.pause : mediaIcons.play,
        isPlaying ? '❚❚' : '▶',
        isPlaying ? player.pause : player.play,
      )}
      {button(mediaIcons.forward, translate('meetingNote.forwardButton'), () => player.moveBy(jump))}
      <span className={classes.time}>{formatTime(currentTime)}</span>
      <input
        type="range"
        className={classes.position}
        min={0}
        max={end || 1}
        step={0.1}
        value={Math.min(currentTime, end)}
        aria-label={formatTime(currentTime)}
        onChange={event => player.moveTo(Number(event.target.value))}
      />
      <span className={classes.time}>{formatTime(end)}</span>
      <select
        className={classes.speed}
        defaultValue={1}
        aria-label={translate('meetingNote.playbackSpeed')}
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
