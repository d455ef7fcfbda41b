import { BrokenPart } from '@vantora/kit/pieces/BrokenPart.tsx';
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { noteError, track } from '../reports.ts';

interface PanelBoundaryProps {
  /** For the log and the usage record. */
  name: string;
  /** `window`: the panel is the whole window, which must stay movable. */
  layout?: 'window' | 'panel';
  /** Pixels that the panel keeps while it is down. */
  height?: number;
  /** Shows nothing in its place: it had no place of its own. */
  quiet?: boolean;
  onReload?: () => void;
  children: ReactNode;
}

/** A fault in one part of the page leaves the others at work. */
export class PanelBoundary extends Component<PanelBoundaryProps, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError(error: unknown) {
    return { error: error ?? new Error('Nothing was thrown with it.') };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const { name } = this.props;
    console.error('[panel]', name, 'stopped rendering:', error, componentStack);
    track(`renderer_error:panel::::${name}`);
    noteError(error, name);
  }

  override render() {
    if (!this.state.error) return this.props.children;
    const { name, layout = 'panel', height, quiet, onReload } = this.props;
    if (quiet) return null;
    return (
      <div
        className="relative grid size-full min-h-20 grid-cols-[minmax(0,380px)] place-content-center p-3"
        style={{ height }}
      >
        {layout === 'window' && <div className="drag-region absolute inset-x-0 top-0 h-10" />}
        <BrokenPart
          data-panel-failed={name}
          onAction={() => {
            onReload?.();
            this.setState({ error: undefined });
          }}
        />
      </div>
    );
  }
}
