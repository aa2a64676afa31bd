import { noteLives } from '../../../base/editor/noteLives';
import { noteZoom } from '../../../base/geometry/domGeometry';
import { isMainPress } from '../../../base/page/isMainPress';
import { defaultHeadHeight } from '../../../base/tables/headInfos';
import { classes } from '../../shared/controls/tableClasses';

interface Props {
  height: number;
  /** Null: as high as the table says. */
  setHeight: (height: number | null) => void;
  save: (height: number) => void;
}

/** The line under the heads by which they are made higher. */
export function HeightLine({ height, setHeight, save }: Props) {
  const start = (y: number) => {
    const zoom = noteZoom();
    const heightAt = ({ clientY }: MouseEvent) =>
      Math.max(defaultHeadHeight, height + Math.round((clientY - y) / zoom));
    const life = noteLives.current;
    const stopMoving = life.listen(document, 'mousemove', event => setHeight(heightAt(event)));
    const stopWaiting = life.listen(document, 'mouseup', event => {
      stopMoving();
      stopWaiting();
      if (heightAt(event) !== height) save(heightAt(event));
      setHeight(null);
    });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the height of heads is a matter of the pointer.
    <div
      className={classes.adjustline}
      style={{ top: height - 3 }}
      onMouseDown={event => isMainPress(event) && start(event.clientY)}
    />
  );
}
