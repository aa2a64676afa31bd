/*
 * Shows the growing picture with the layout's progress as a whole percentage, or a message without
 * a number once a huge graph has passed 0.99.
 */
import { texts } from '../texts/texts';
import styles from './graph.module.css';
import { GrowingGraph } from './illustrations';

interface LoadingViewProps {
  /** Of the layout, 0 to 1. */
  progress: number;
  isHugeData?: boolean;
  darkmode: boolean;
}

export function LoadingView({ progress, isHugeData = false, darkmode }: LoadingViewProps) {
  // A progress of 0.996 reads 100% for a smaller graph.
  return (
    <div className={styles.loading} data-dark={darkmode || undefined} role="status">
      <GrowingGraph />
      {isHugeData && progress > 0.99 ? (
        <p>{texts.t('Common.loading.hugeMsg')}</p>
      ) : (
        <p>
          {texts.t('Common.loading')}
          <br />
          {Math.round(progress * 100)}%
        </p>
      )}
    </div>
  );
}
