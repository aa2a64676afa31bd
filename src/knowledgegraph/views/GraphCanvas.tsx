import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type DrawingProps, GraphDrawing } from './GraphDrawing';
import styles from './graph.module.css';

/** Where the graph is drawn. It only hands the drawing what it is given. */
export function GraphCanvas(props: DrawingProps) {
  const container = useRef<HTMLDivElement>(null);
  const drawing = useRef<GraphDrawing>(null);
  const [failure, fail] = useState<unknown>();
  // Thrown here it reaches the page's error view.
  if (failure) throw failure;

  useEffect(() => {
    drawing.current ??= new GraphDrawing(container.current!, props, fail);
  });
  // Before the screen shows anything: a drawing that newer data has overtaken doesn't flash up.
  useLayoutEffect(() => drawing.current?.follow(props));
  useEffect(() => () => drawing.current?.destroy(), []);

  return <div id="canvas_wrapper" className={styles.canvas} ref={container} />;
}
