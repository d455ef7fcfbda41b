import { useEffect, useState } from 'react';
import { CommandLine } from './CommandLine.tsx';
import { PasteCode } from './SignInWait.tsx';

/** For a browser that did not open, and for a page that ends with a code to bring back. */
export function SignInWays({ engine, takesCode }: { engine: string; takesCode: boolean }) {
  const [link, setLink] = useState<string | null>(null);
  useEffect(() => {
    const read = () => void desktop.agent.signInLink().then((now) => now && setLink(now), console.warn);
    read();
    return desktop.agent.onSetupConfirmed(read);
  }, []);
  return (
    <>
      {link && <CommandLine command={link} label="Copy the sign-in link" />}
      {takesCode && <PasteCode agent={engine} />}
    </>
  );
}
