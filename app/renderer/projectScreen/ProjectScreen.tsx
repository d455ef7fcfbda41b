import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ProjectScreenProps } from '../frame/screens/projectScreen.ts';
import { VantoraMark } from '../frame/VantoraMark.tsx';

export function ProjectScreen({ project, onBack }: ProjectScreenProps) {
  return (
    <div className="flex h-full flex-col">
      <header className="drag-region grid h-11 flex-none grid-cols-[1fr_auto_1fr] items-center px-2.5 text-read">
        <div className="no-drag clear-of-buttons-left flex min-w-0 items-center gap-0.5">
          <Button icon={<Icon name="chevronLeft" />} onClick={onBack}>
            Home
          </Button>
          <span className="text-ink-3">/</span>
          <h1 className="cut-wide truncate px-2">{project.name}</h1>
        </div>
        <VantoraMark />
      </header>
      <main className="m-1 min-h-0 flex-1 rounded-panel bg-stage" data-chrome="night" aria-label="Film" />
    </div>
  );
}
