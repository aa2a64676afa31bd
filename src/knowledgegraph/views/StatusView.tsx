import type { ReactNode } from 'react';
import styles from './graph.module.css';

interface StatusViewProps {
  picture: ReactNode;
  text: [string, string];
  button: string;
  onClick: () => void;
  isDark?: boolean;
  /** Above everything else on the page. */
  isFront?: boolean;
}

/** A picture, two lines and the one thing to do, in place of the graph. */
export function StatusView({ picture, text, button, onClick, isDark, isFront }: StatusViewProps) {
  return (
    <div className={styles.status} data-dark={isDark || undefined} data-front={isFront || undefined}>
      {picture}
      <p>
        {text[0]} <br />
        {text[1]}
      </p>
      <button type="button" className={styles.button} onClick={onClick}>
        {button}
      </button>
    </div>
  );
}
