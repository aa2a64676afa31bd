/*
 * Renders a card with one comment and follows its time label over a change of day and year. The
 * clock starts two minutes before 2027, so the label first holds the minutes, 58.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setLocale } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { ThreadCard } from './ThreadCard';

test('a comment tells its time on its day, and then the day, with the year once that is over', async () => {
  standingNote();
  dispatchToStore(setLocale('zh_CN_#Hans'));
  // Month 11 is December. Only the date and intervals are faked; timeouts keep running for real.
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 58), toFake: ['Date', 'setInterval', 'clearInterval'] });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => {
    root.unmount();
    vi.useRealTimers();
  });
  const comment = { guid: 'c', text: 'Yes', author: 2, nickname: 'Ann', createTime: Date.now() };
  const thread = { guid: 't', quoteType: 'text', quote: 'words', comments: [comment] };
  root.render(<ThreadCard thread={thread as never} isActive={false} />);
  const time = () => document.querySelector('time')?.textContent;
  await vi.waitFor(() => expect(time()).toContain('58'));
  // Three minutes take 23:58 to 00:01 on 1 January 2027, so the comment now counts as an earlier
  // year's.
  vi.advanceTimersByTime(180_000);
  await vi.waitFor(() => expect(time()).toContain('2026'));
});
