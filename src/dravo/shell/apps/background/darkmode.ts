import { browserChecks } from '../../../../common/dom/browserChecks';
import type { Mediator } from '../../../../common/host/mediator/Mediator';
import { getLogger } from '../../../../common/log/loggers';
import { setDarkmode } from '../../../base/store/actions';
import { isDarkmodeEnabled } from '../../../base/store/dravoStoreSelectors';
import { dispatch } from '../../../base/store/pageStore';
import type { BackgroundModule } from '../BackgroundApp';

let mediator: Mediator;

function readNote(): { content: string; resources: object } | undefined {
  try {
    const { success, value } = JSON.parse(String(mediator.queryCommandValue('content')));
    const resources = JSON.parse(String(mediator.queryCommandValue('resources')) || '[]');
    if (success) return { content: value, resources };
  } catch (error) {
    getLogger('darkmode').error(error);
  }
}

/** A loaded note is read while the old colours hold, and loaded again under the new ones. */
function switchTo(on: boolean, reload: boolean): void {
  if (on === isDarkmodeEnabled()) return;
  const note = reload && mediator.queryCommandEnabled('content', {}) ? readNote() : undefined;
  document.body.classList.toggle('darkMode', on);
  document.documentElement.dataset.theme = on ? 'dark' : 'light';
  dispatch(setDarkmode(on));
  if (note) mediator.execCommand('content', note);
}

export const darkmode: BackgroundModule = {
  initialize(config, owner) {
    mediator = owner;
    if (typeof config.darkmode === 'boolean') switchTo(config.darkmode, false);
  },
  execCommand(value) {
    if (!browserChecks.cssVariablesSupported) return false;
    switchTo(value === true || value === 'true', mediator.activeApp !== 'kordo');
    return true;
  },
  queryCommandValue: () => isDarkmodeEnabled(),
  queryCommandEnabled: () => browserChecks.cssVariablesSupported,
};
