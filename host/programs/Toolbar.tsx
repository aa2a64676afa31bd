import { Icon } from '../../src/common/ui/icons/Icon';
import type { IconSymbol } from '../../src/common/ui/icons/iconSprite';

export interface ToolbarButton {
  name: string;
  icon: IconSymbol;
  run: () => unknown;
  pressed?: boolean;
  disabled?: boolean;
}

/** The bar that the native app draws below the page. A press leaves the focus in the note. */
export function Toolbar({ name, buttons }: { name: string; buttons: ToolbarButton[] }) {
  return (
    <div className="toolbar" role="toolbar" aria-label={name}>
      {buttons.map(button => (
        <button
          key={button.name}
          type="button"
          title={button.name}
          aria-label={button.name}
          aria-pressed={button.pressed}
          disabled={button.disabled}
          onPointerDown={event => event.preventDefault()}
          onClick={button.run}
        >
          <Icon icon={button.icon} />
        </button>
      ))}
    </div>
  );
}
