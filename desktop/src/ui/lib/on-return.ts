/** Calls back whenever the user comes back to the window: much may have changed elsewhere. Gives the way to end it. */
export function onReturn(refresh: () => void): () => void {
  const look = () => {
    if (document.visibilityState === 'visible') refresh();
  };
  window.addEventListener('focus', look);
  document.addEventListener('visibilitychange', look);
  return () => {
    window.removeEventListener('focus', look);
    document.removeEventListener('visibilitychange', look);
  };
}
