import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { BINDINGS, type Binding } from '../../studio/edits/variableEdits.ts';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';

interface BindButtonProps {
  binding: Binding;
  /** What it says now; a picture's address is read in its file. */
  value?: string;
}

/** Lets a variable say it, so that another film can have other words there. */
export function BindButton({ binding, value = '' }: BindButtonProps) {
  const { variables } = useFilm();
  const { selection, refused } = useChosen();
  const bound = selection.dataAttributes[BINDINGS[binding].attribute.slice('data-'.length)];
  if (!selection.vnaId) return null;
  const wanted =
    selection.label
      .toLowerCase()
      .replaceAll(/[^a-z0-9]+/g, '-')
      .replaceAll(/^-+|-+$/g, '') || binding;
  return (
    <IconButton
      size="mini"
      label={bound ? `The variable “${bound}” says this` : 'Make it a variable'}
      on={bound !== undefined}
      blocked={refused}
      onClick={() => {
        if (bound) return;
        trackPanelControl('button', 'Make it a variable');
        void variables.bind(selection, binding, wanted, value);
      }}
    >
      <i className="text-micro">(x)</i>
    </IconButton>
  );
}
