/*
 * Draws a quote as a box with its own class names and outline, and lets the layout plugin put off
 * laying it out.
 */
import { BoxView } from '../../base/views/BoxView';
import { mayLayOutLater } from '../layout/layoutPlugin';

/** The outline of a commented quote lies over its bar. */
const outline = {
  borderLeftWidth: '3px',
  left: '-3px',
  borderTopLeftRadius: 0,
  borderBottomLeftRadius: 0,
};

export class BlockquoteView extends BoxView {
  constructor(...place: ConstructorParameters<typeof BoxView>) {
    // BoxView must have built its parts before they are changed below.
    super(...place);
    this.outline = outline;
    this.components.className = 'quoteComponentWarp';
    this.contentDOM.className = 'quoteContent';
    mayLayOutLater(this.view, this.dom);
  }
}
