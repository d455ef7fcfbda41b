import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useEffect, useMemo, useState, type ReactNode } from 'react';
import { LargePage } from '../../chat/files/PageCard.tsx';
import { ChatPlaceContext } from '../../composer/prompt/ReplyContext.ts';
import { isCode, textTypeOf, typeOf } from '../../media/fileTypes.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { CodeEditor } from './codeEditorLater.ts';
import { FileCard } from './FileCard.tsx';
import { FontView } from './FontView.tsx';
import { GoneFile } from './GoneFile.tsx';
import { PictureView } from './PictureView.tsx';
import { Sheet } from './Room.tsx';
import { TakeView } from './TakeView.tsx';
import { TextView } from './TextView.tsx';
import type { ViewedFile } from './viewedFile.ts';

interface FileViewProps extends Omit<ViewedFile, 'address' | 'file'> {
  address: string | undefined;
  /** Nothing is known of a file that is not there. */
  file: ListedMedia | undefined;
  inCode: boolean | undefined;
  /** What can be done with it, where it has a column of its own for that. */
  action: ReactNode;
  onClose: () => void;
  onEntries: (entries: ReactNode) => void;
}

/** A file as its kind wants to be looked at. All of them are somebody else's: none can reach the app. */
export function FileView({ action, address, file, inCode = false, name, onClose, onEntries, path }: FileViewProps) {
  if (!file || file.missing) return <GoneFile path={path} name={name} usedCount={file?.usedCount ?? 0} />;
  if (!address) return null;
  // A file that was written again is shown anew.
  const viewed = { path, name, file, address: `${address}?v=${file.modifiedAtMs}` };
  const kind = file.kind === 'font' ? 'font' : typeOf(path);
  switch (kind) {
    case 'image':
      return <PictureView {...viewed} />;
    case 'video':
    case 'audio':
      return <TakeView {...viewed} kind={kind} action={action} />;
    case 'font':
      return <FontView {...viewed} />;
    case 'page':
      return (
        <WithCode path={path} begins={inCode} onEntries={onEntries}>
          <Sheet>
            <PlaceOfProject>
              <LargePage file={{ path, label: name, version: file.modifiedAtMs }} className="size-full px-3 pb-3" />
            </PlaceOfProject>
          </Sheet>
        </WithCode>
      );
    case 'file': {
      const text = textTypeOf(path);
      if (isCode(path)) return <CodeEditor path={path} />;
      const card = <FileCard path={path} />;
      return text ? (
        <PlaceOfProject>
          <TextView {...viewed} kind={text} instead={card} onClose={onClose} onEntries={onEntries} />
        </PlaceOfProject>
      ) : (
        card
      );
    }
  }
}

/** A page is seen as it looks; its menu leads to what it is written in. */
function WithCode({
  begins,
  children,
  onEntries,
  path,
}: Pick<FileViewProps, 'onEntries' | 'path'> & { begins: boolean; children: ReactNode }) {
  const [inCode, setInCode] = useState(begins);
  useEffect(() => {
    onEntries(
      <>
        <MenuItem onClick={() => setInCode(!inCode)}>{inCode ? 'Show the page' : 'Edit the code'}</MenuItem>
        <MenuSeparator />
      </>,
    );
    return () => onEntries(null);
  }, [inCode, onEntries]);
  return inCode ? <CodeEditor path={path} /> : children;
}

/** Pages and texts are drawn by what draws them in the chat. */
function PlaceOfProject({ children }: { children: ReactNode }) {
  const { id, path, player } = useFilm();
  const fileAddress = useFileAddress(id);
  const place = useMemo(() => {
    const project = recentProjects().find((one) => one.path === path);
    return project && { project, fileAddress, onSeek: player.seek };
  }, [fileAddress, path, player]);
  return place && <ChatPlaceContext value={place}>{children}</ChatPlaceContext>;
}
