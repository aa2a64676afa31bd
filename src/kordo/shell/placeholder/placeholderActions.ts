/*
 * Carries out what the placeholder's entries do, by editor commands or by notifications to the
 * host, and reports the presses to analytics. The entries take their callbacks from
 * placeholderActions. Those of the assistant go through openAssistant and openMoreOfAssistant,
 * which choose between the page's own surface and the host's. Platform, configuration and user are
 * asked at each press, so nothing is kept here between calls.
 */
import { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';
import { hostFeatureScenarios } from '../../ai/context/aiContext';
import { analyticsHelper, track } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { askForFile } from '../../base/resources/askForFile';
import { editorStore } from '../../base/store/editorStore';

const run = (command: string, value: object = {}) => pageCommands().execCommand(command, value);
/**
 * Wraps an action without running it. The report follows the action, so one that throws isn't
 * counted.
 */
const counted = (label: string, act: () => void) => () => {
  act();
  analyticsHelper(label, EventAction.NoteEditorAction);
};

const isTeam = () => Boolean(editorStore.getState().user.businessID);

/**
 * The image entry, and in a browser the audio entry, come here too through the files action, so
 * they count as attachments.
 */
function selectResource(): void {
  askForFile();
  HostNotifier.send('insertAttachment');
}

/** A phone is higher than it is wide, and so is its table. */
function insertSmartTable(): void {
  // A tablet is taken out of the mobile case and gets the wide table of two rows and three
  // columns.
  const isPhone = platform.getIsMobile() && !platform.getIsPad();
  run('insertsmarttable', isPhone ? { rows: 3, columns: 2 } : { rows: 2, columns: 3 });
}

export const placeholderActions = {
  templates(): void {
    HostNotifier.send('openTemplate');
    // The press is reported twice, here by the tracker and below through the host, with a category
    // that depends on whether the user has a business.
    track(EventCategory.Templates, EventAction.Click, 'noteview_templatebutton');
    HostNotifier.send('analytics', {
      category: isTeam() ? 'team_templates' : 's_Templates',
      action: 'click_qz_templates_entrance',
      label: 'insert_from_blank_page',
    });
  },
  files: counted(EventLabel.InsertFromBlankPageAttachment, selectResource),
  recording: counted(EventLabel.InsertFromBlankPageRecording, () => HostNotifier.send('startrecordaudio')),
  video: counted(EventLabel.InsertFromBlankPageVideo, () => {
    if (platform.getIsMobile()) HostNotifier.send('insertVideo');
    else run('onlinevideo');
  }),
  smartTable: counted(EventLabel.InsertFromBlankPageSmarttable, insertSmartTable),
  bulletedList: counted(EventLabel.InsertFromBlankPageBulletedList, () => run('insertunorderedlist')),
  numberedList: counted(EventLabel.InsertFromBlankPageNumberedList, () => run('insertorderedlist')),
  // Neither this nor the to-do list below is wrapped in counted, so they send no report from here.
  checkbox: () => run('inserttodo'),
  todoList: () => run('inserttodolist'),
};

/** The way to the templates is on screen. */
export function reportTemplatesEntrance(): void {
  analyticsHelper(
    EventLabel.InsertFromBlankPage,
    EventAction.ShowQZTemplatesEntrance,
    isTeam() ? EventCategory.TeamTemplates : EventCategory.STemplates,
  );
}

const countAI = (label: string) => analyticsHelper(label, EventAction.AIEntryClick, EventCategory.AI);

/** On a phone the host draws the assistant; a tablet has room for the page's own. */
const drawsAssistant = () =>
  !platform.getIsMobile() || platform.getIsIPad() || editorConfig.getConfig().mode === 'pagewell';

function askHost(notification: string, info?: object): void {
  const { clientEnabled } = editorConfig.getConfig().artificialIntelligence;
  // Only an explicit false stops the request; a missing setting lets it pass. The host is then
  // told of the refusal, and the note keeps its focus.
  if (clientEnabled === false) {
    HostNotifier.send('aiClientDisabled');
    return;
  }
  // The note gives up the focus before the host hears of the request.
  getEditorInstance()?.view.dom.blur();
  HostNotifier.send(notification, info);
}

/** Opens the assistant, for one scenario or for any. */
export function openAssistant(open: (scenarioName?: string) => void, scenarioName?: string): void {
  // Counted before the way is chosen, so a request that askHost turns down counts too. For 'aippt'
  // the label ends in '_aippt'.
  countAI(EventLabel.BlankPage + (scenarioName ? `_${scenarioName.toLowerCase()}` : ''));
  const hostFeature = hostFeatureScenarios.get(scenarioName?.toLowerCase() ?? '');
  // Has to come before drawsAssistant, which is also true wherever the platform isn't mobile and
  // would open the page's popover instead. The map is asked in lower case, but the popover and the
  // host get the name as it was written.
  if (platform.getIsDesktop() && hostFeature) HostNotifier.send(...hostFeature);
  else if (drawsAssistant()) open(scenarioName);
  else if (scenarioName) askHost('aiButtonClick', { scenarioName });
  else askHost('aiWriteButtonClick');
}

/** Shows the rest of what the assistant can do. */
export function openMoreOfAssistant(openMenu: () => void): void {
  countAI(EventLabel.BlankPageMore);
  if (drawsAssistant()) openMenu();
  else askHost('aiMoreButtonClick');
}
