/*
 * Three messages that take the place of the template grid: a search without a match, a list that
 * couldn't be loaded, and a user without templates. They hold no state; the caller decides which
 * one applies and passes in what its button does. Their texts go through `managerL10n`, and the
 * empty message also asks the view context which client it runs in.
 */
import form from '../../../../common/ui/controls/form.module.css';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { icons } from '../../../looks/icons';
import { Picture, pictures } from '../../../looks/pictures';
import { SpriteIcon } from '../../../looks/SpriteIcon';
import { managerL10n } from '../../app/managerL10n';
import classes from './list.module.css';
import { useView } from './viewContext';

export function NoResultMessage({ tab, onClear }: { tab: string; onClear: () => void }) {
  return (
    <div className={classes.message}>
      <Picture svg={pictures.noResult} />
      <h2>{managerL10n.t('No matching templates found in {TEMPLATE_TAB}', { TEMPLATE_TAB: tab })}</h2>
      <button type="button" className={`${form.button} ${classes.link}`} onClick={onClear}>
        {managerL10n.t('Clear search')}
      </button>
    </div>
  );
}

/** The service can't be reached, and the device has nothing to show in its place. */
export function FailedMessage({ onRetry }: { onRetry: () => void }) {
  // `navigator.onLine` is read while rendering, so picture and text agree with each other, but
  // going on or off line doesn't by itself change a message already on screen.
  return (
    <div className={classes.message}>
      <Picture svg={navigator.onLine ? pictures.retry : pictures.offline} />
      <h2>
        {managerL10n.t(
          navigator.onLine ? 'This couldn’t be loaded' : 'You’re offline. Check your connection.',
        )}
      </h2>
      <button type="button" className={`${form.button} ${classes.link}`} onClick={onRetry}>
        {managerL10n.t('Try again')}
      </button>
    </div>
  );
}

export function EmptyMessage({ isTeam }: { isTeam: boolean }) {
  // The client decides which menu icon the sentence shows, so that it looks like the button the
  // user has to find.
  const { client } = useView();
  const thing = isTeam ? 'a team template' : 'a template';
  // The sentence is translated whole and then cut at `<icon />`, which lets a language put the
  // icon where it likes. A translation has to keep that marker: without it `after` is undefined,
  // and the icon ends up behind the whole text.
  const [before, after] = managerL10n
    .t(
      `Try saving ${thing} from the <icon /> menu at the top of the note, or check out the template gallery above`,
    )
    .split('<icon />');
  return (
    <div className={isTeam ? `${classes.message} team` : classes.message}>
      <Picture svg={isTeam ? pictures.team : pictures.empty} />
      <h2>
        {managerL10n.t(
          isTeam ? "You haven't saved any team templates." : "You haven't created any custom templates",
        )}
      </h2>
      <p>
        {before}
        <SpriteIcon svg={client === 'android' ? icons.moreUpright : commonIcons.more} size={18} />
        {after}
      </p>
    </div>
  );
}
