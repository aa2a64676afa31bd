import { Component, type ReactNode } from 'react';
import { GraphSubType, GraphType } from '../data/graphTypes';
import { analyticsNames, trackSubTypeEvent } from '../host/analytics';
import { log } from '../host/log';
import { notify } from '../host/notify';
import { supportWebGL } from '../host/platform';
import { postToParent } from '../host/postToParent';
import { texts } from '../texts/texts';
import { BrokenLink } from './illustrations';
import { StatusView } from './StatusView';
import { showDarkMode } from './usePageLook';

function trackFailure(label: string): void {
  const { graphType } = globalStore.getState().page.graphData ?? {};
  const subTypes: Record<string, GraphSubType> = {
    knowledgeAtlas: GraphSubType.KnowledgeAtlas,
    bidi: GraphSubType.Bidi,
  };
  trackSubTypeEvent(graphType ? subTypes[graphType] : null, label);
}

/** Asks the host to start the page over; until it does, the error view stays. */
function retry(): void {
  trackFailure(analyticsNames.label.renderFailedRetry);
  const info = { supportWebGL: supportWebGL() };
  if (globalStore.getState().common.graphType === GraphType.Bidi) postToParent({ name: 'biDiReady', info });
  else notify('ready', info);
}

export class GraphErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  componentDidCatch(error: Error): void {
    log.error(error.message);
    // A page that failed in its first rendering has not come to that.
    showDarkMode(globalStore.getState().page.darkmode);
    trackFailure(analyticsNames.label.renderFailed);
  }

  render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <StatusView
        isFront
        picture={<BrokenLink />}
        text={[texts.t('Common.errorBoundary.desc.part1'), texts.t('Common.errorBoundary.desc.part2')]}
        button={texts.t('Common.errorBoundary.retry')}
        onClick={retry}
      />
    );
  }
}
