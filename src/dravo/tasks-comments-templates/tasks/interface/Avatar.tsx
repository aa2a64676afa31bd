import classes from './tasks.module.css';

interface AvatarProps {
  initial?: string;
  photoUrl?: string;
  className?: string;
}

/** A person's picture, or the first letter of the name. */
export function Avatar({ initial = '', photoUrl, className = '' }: AvatarProps) {
  return (
    <span className={`${classes.avatar} ${className}`} data-initial={initial}>
      {photoUrl && (
        <span className={classes.photo} style={{ backgroundImage: `url(${JSON.stringify(photoUrl)})` }} />
      )}
    </span>
  );
}
