import { debounce } from '../timing/debounce';
import { EventAction, EventCategory } from './vocabulary';

export interface QueuedEvent {
  eventCategory: string;
  eventAction: string;
  eventLabel?: string;
}

export interface EditorAnalyticsEvent extends QueuedEvent {
  /** Which editor, in which version. */
  dimension9: string;
}

export interface TrackerProps {
  version?: string;
  /** Takes each batch; while there is none, events are held. */
  reporter?: ((events: EditorAnalyticsEvent[]) => void) | null;
}

const markActions = new Map<string, string>([
  ['bold', EventAction.Bold],
  ['italic', EventAction.Italic],
  ['underline', EventAction.Underline],
  ['highlight', EventAction.Highlight],
  ['strikethrough', EventAction.Strike],
  ['subscript', EventAction.Sub],
  ['superscript', EventAction.Sup],
  ['createlink', EventAction.Link],
]);

const alignments = new Map([
  ['justifycenter', 'center'],
  ['justifyright', 'right'],
  ['justifyleft', 'left'],
  ['justifyfull', 'justify'],
]);

/** Collects how a page's editor is used and reports it in batches. */
export class AnalyticsTracker {
  data: QueuedEvent[] = [];
  /** A report found no reporter. */
  pending = false;
  version = '';
  reporter: TrackerProps['reporter'] = null;

  readonly report = debounce(() => this.deliver(), 1000, { maxWait: 5000 });

  setProps(props: TrackerProps): void {
    if (props.version !== undefined) this.version = props.version;
    if (props.reporter === undefined) return;
    this.reporter = props.reporter;
    if (this.reporter && this.pending) this.report.flush();
  }

  track = (eventCategory: string, eventAction: string, eventLabel?: string): void => {
    this.trackMany([{ eventCategory, eventAction, eventLabel }]);
  };

  trackMany(events: readonly QueuedEvent[]): void {
    this.data.push(...events);
    this.report();
  }

  /** A formatting command of the Kordo editor. */
  trackExecCommand = (name: string, _value?: unknown): void => {
    const alignment = alignments.get(name);
    if (alignment) this.track(EventCategory.NoteFormat, EventAction.Alignment, alignment);
    else this.trackDravo(name);
  };

  /** A formatting command of the Dravo editor. */
  trackDravo = (name: string, _value?: unknown): void => {
    const action = markActions.get(name);
    if (action) this.track(EventCategory.NoteFormat, action);
  };

  /** Some notifications stand for something the user did. */
  trackNotification = (name: string, info: object = {}): void => {
    const { action, sender, source } = info as Record<string, unknown>;
    if (name === 'annotate') this.track(EventCategory.NoteImage, EventAction.Annotate);
    else if (name === 'fullsize' && action === 'open' && sender === 'preview')
      this.track(EventCategory.NoteImage, EventAction.Preview);
    else if (name === 'openLink' && source === 'image') this.track(EventCategory.NoteImage, EventAction.Open);
  };

  /** Reports at once what waits; what finds no reporter is dropped. */
  flush(): void {
    this.report.flush();
    this.data = [];
  }

  private deliver(): void {
    if (!this.reporter) {
      this.pending = true;
      return;
    }
    this.reporter(this.data.map(event => ({ ...event, dimension9: this.version })));
    this.data = [];
    this.pending = false;
  }
}
