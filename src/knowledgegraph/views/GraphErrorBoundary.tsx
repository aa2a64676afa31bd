/*
 * Catches a render failure below it, shows an error view with a retry button, and reports the
 * failure. The outer function component reads the store and sets the page look, then hands
 * graphData to the class below, which keeps it beside a failed flag. A changed graphData object is
 * what clears the flag; the button merely asks the host to send data. The tracking and retry
 * functions read globalStore directly, so it must be set before they run.
 */
import { Component, type ReactNode } from 'react';
import { useSelector } from 'react-redux';
import { analyticsNames, trackSubTypeEvent } from '../base/analytics';
import { type GraphData, GraphSubType, GraphType } from '../base/graphTypes';
import { log } from '../base/log';
import { notify } from '../base/notify';
import { supportWebGL } from '../base/platform';
import { postToParent } from '../base/postToParent';
import type { GraphState } from '../store/globalStore';
import { texts } from '../texts/texts';
import { BrokenLink } from './illustrations';
import { StatusView } from './StatusView';
import { usePageLook } from './usePageLook';

function trackFailure(label: string): void {
  // Before the first record graphData is null; the empty object then leaves graphType undefined,
  // and the event goes out with null for its subtype.
  const { graphType } = globalStore.getState().page.graphData ?? {};
  const subTypes: Record<string, GraphSubType> = {
    knowledgeAtlas: GraphSubType.KnowledgeAtlas,
    bidi: GraphSubType.Bidi,
  };
  trackSubTypeEvent(graphType ? subTypes[graphType] : null, label);
}

/** Asks the host for the notes again; until they come, the error view stays. */
function retry(): void {
  trackFailure(analyticsNames.label.renderFailedRetry);
  const info = { supportWebGL: supportWebGL() };
  // The two branches differ in channel and name, but both tell the host whether WebGL is
  // supported.
  if (globalStore.getState().common.graphType === GraphType.Bidi) postToParent({ name: 'biDiReady', info });
  else notify('ready', info);
}

/** Shows the error view in place of a page that has failed, until the host sends other data. */
export function GraphErrorBoundary({ children }: { children: ReactNode }) {
  const { graphData, locale, darkmode } = useSelector((state: GraphState) => state.page);
  // The error view is in the host's language and mode, too.
  usePageLook(locale, darkmode);
  // Hooks cannot run in a class component, so the record comes in as a prop.
  return <Boundary data={graphData}>{children}</Boundary>;
}

interface BoundaryProps {
  data: GraphData | null;
  children: ReactNode;
}

interface BoundaryState {
  data: GraphData | null;
  hasFailed: boolean;
}

class Boundary extends Component<BoundaryProps, BoundaryState> {
  state = { data: this.props.data, hasFailed: false };

  static getDerivedStateFromProps({ data }: BoundaryProps, state: BoundaryState) {
    // Compared by reference: a new object with the same content also gives the children another
    // try.
    return data === state.data ? null : { data, hasFailed: false };
  }

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  componentDidCatch(error: Error): void {
    log.error(error.message);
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
