/*
 * Asks the desktop bridge for this computer's id, name and home folder and shares the answer among
 * mounts through the module's known: the state starts from it, and the effect asks again only
 * while a part of it is empty.
 */
import { useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';

export interface LocalMachine {
  /** Empty while it isn't known. */
  id: string;
  name: string;
  /** The user's home folder. */
  home: string;
}

const UNKNOWN: LocalMachine = { id: '', name: '', home: '' };
let known = UNKNOWN;

/** This computer, as workspaces name it. */
export function useLocalMachine(): LocalMachine {
  const [machine, setMachine] = useState(known);
  useEffect(() => {
    if (known.id && known.name && known.home) return;
    // The answer may come after unmounting: known keeps it for the next mount, only the state is
    // left alone.
    let isShown = true;
    void askForMachine().then((answer) => {
      known = answer;
      if (isShown) setMachine(answer);
    });
    return () => {
      isShown = false;
    };
  }, []);
  return machine;
}

async function askForMachine(): Promise<LocalMachine> {
  const bridge = desktopBridge();
  // A missing method and a rejected question both end as '', so one lost answer leaves the other
  // two.
  const ask = (question: Promise<string> | undefined, warning: string) =>
    Promise.resolve(question ?? '').catch((error: unknown) => {
      reportHandled(error);
      console.warn(warning, error);
      return '';
    });
  const [id, name, home] = await Promise.all([
    ask(bridge?.getMachineId?.(), '[workspace-picker] getMachineId failed, Browse will be unavailable:'),
    ask(bridge?.getMachineName?.(), '[workspace-picker] getMachineName failed, local machine label may be stale:'),
    ask(bridge?.getHomePath?.(), '[workspace-picker] getHomePath failed, paths will be shown in full:'),
  ]);
  return { id, name, home };
}
