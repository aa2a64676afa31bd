/*
 * Fills the payload with marked strings and checks that each of them turns up in what one of the
 * two converting functions returns, so that a field dropped on the way is noticed.
 */
import { expect, test } from 'vitest';
import { type FullSetupConfig, toInitConfig, toSetupOption } from './fullSetup';

test('all that a phone hands over in one call reaches the page or the note', () => {
  const names = (list: string) => Object.fromEntries(list.split(' ').map(name => [name, `the ${name}`]));
  const config = {
    rte: names(
      'vqml resources headingConfig printMode aiMode active locale imageConfig aiConfig mode aiRequestInfo',
    ),
    realtime: { ...names('url convertToRTE yDocLocal yDocRemote commentYDocLocal'), enabled: true },
    note: names('guid contentClass title source'),
    pageSetting: names('lineHeight paragraphSpacing titleFontSize'),
    bookCover: names('author'),
    env: names('client userDeviceID osVersion margin'),
    user: names('userID authToken'),
    ...names('templates find keyboard darkmode platform clipboard watermarkContent preview'),
  };
  const reached = JSON.stringify([toInitConfig(config as never), toSetupOption(config as never)]);
  const given = JSON.stringify(config satisfies object as FullSetupConfig).match(/the \w+/g)!;
  // The quotes make it a match of the whole value: without them 'the title' would also be found in
  // 'the titleFontSize'.
  expect(given.filter(value => !reached.includes(`"${value}"`))).toEqual([]);
});
