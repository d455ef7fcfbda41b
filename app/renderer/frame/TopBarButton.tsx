import { Button } from '@vantora/kit/controls/Button.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { ComponentProps, ReactNode } from 'react';

interface TopBarButtonProps extends Omit<ComponentProps<typeof Button>, 'children'> {
  icon: ReactNode;
  label: string;
}

/** A button at the end of Home's top bar. Its word folds away where the bar is narrow. */
export function TopBarButton({ icon, label, ...rest }: TopBarButtonProps) {
  return (
    <Tooltip label={label}>
      <Button {...rest} icon={icon} aria-label={label} className="gap-0! px-2.5!">
        <span data-folds className="overflow-hidden pl-1.5 in-data-labels-fold:w-0 in-data-labels-fold:pl-0">
          {label}
        </span>
      </Button>
    </Tooltip>
  );
}
