/** The one main window, and whether its page has told that it is ready. */
import type { DesktopWindow } from '../platform/types';
import type { BridgePushes, PushChannel } from '../shared/bridge';

let mainWindow: DesktopWindow | null = null;
let windowReady = false;

/** The main window, or null before it is made and after it has closed. */
export const getMainWindow = (): DesktopWindow | null => (mainWindow?.isDestroyed() === false ? mainWindow : null);

export function setMainWindow(window: DesktopWindow): void {
  mainWindow = window;
}

/** True from the page's first "ui.ready" on, across reloads too. */
export const isWindowReady = (): boolean => windowReady;

export function setWindowReady(): void {
  windowReady = true;
}

type PayloadOf<Channel extends PushChannel> = undefined extends BridgePushes[Channel]
  ? [payload?: BridgePushes[Channel]]
  : [payload: BridgePushes[Channel]];

/** Tells the page something; dropped while there is no window. */
export function pushToMainWindow<Channel extends PushChannel>(channel: Channel, ...[payload]: PayloadOf<Channel>) {
  getMainWindow()?.push(channel, payload);
}
