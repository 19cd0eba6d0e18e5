/** A small application for life.test.ts: one window, and a first quit request that is held back. */
import { app, createWindow } from './index';

if (!(await app.requestSingleInstanceLock())) {
  console.log('refused');
  app.quit();
} else {
  app.onSecondInstance((argv) => console.log('second', argv.at(-1)));
  let isHeld = false;
  app.onBeforeQuit(() => {
    if (isHeld) return true;
    isHeld = true;
    console.log('held');
    setTimeout(() => app.quit(), 20);
    return false;
  });
  app.onQuit(() => console.log('quit'));
  await app.whenReady();
  const window = createWindow({
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: '#FAF9F6',
    title: 'Kavu',
    titleBar: 'default',
    bridgeScript: '',
  });
  await window.page.loadFile(process.env.KAVU_TEST_PAGE!);
  console.log('ready');
}
