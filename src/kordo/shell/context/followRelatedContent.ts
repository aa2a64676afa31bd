import { watchStore } from '../../base/store/watchStore';

/** The panels below the note are fetched when the host first has something for them. */
export function followRelatedContent(): void {
  const root = document.getElementById('vq-context-recommend-root');
  if (!root) return;
  watchStore(
    ({ contextRecommend }) => [
      Boolean(contextRecommend.contextRecommendData ?? contextRecommend.contextInfoData),
    ],
    async ({ currValue: [hasData] }) => {
      if (hasData) (await import('./mountContextPanels')).mountContextPanels(root);
    },
  );
}
