import { browserChecks } from '../../../common/dom/browserChecks';
import { DRAWN_CLASSNAME } from '../constants';
import { treeContainer } from '../nodeElements';

let users = 0;

/**
 * Lays out every row, also those out of sight, until the answer is called. A browser that begins again to leave rows
 * out knows only in its next frame which of them are in sight: a press that came before would find none of them.
 * Safari's engine knows at once. It doesn't scroll along with rows that grow above: until then, the text that one goes
 * on writing in would be elsewhere, and the page scroll there.
 */
export function layOutAll(): () => void {
  const classes = treeContainer()?.classList;
  classes?.add(DRAWN_CLASSNAME);
  users += 1;
  const end = () => {
    users -= 1;
    if (users === 0) classes?.remove(DRAWN_CLASSNAME);
  };
  return browserChecks.isWebKit ? end : () => void requestAnimationFrame(end);
}
