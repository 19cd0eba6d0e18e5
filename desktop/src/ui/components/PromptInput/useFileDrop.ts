/*
 * Tracks files dragged over an element and hands over the dropped ones; drags without files are
 * left to the browser.
 */
import { type DragEvent, useState } from 'react';

const hasFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files');

/** Files dragged onto an element. `isDraggedOver` is on only where they would be taken. */
export function useFileDrop(canTake: boolean, onFiles: (files: File[]) => void) {
  const [isOver, setOver] = useState(false);
  const dropHandlers = {
    onDragOver: (event: DragEvent) => {
      if (!hasFiles(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = canTake ? 'copy' : 'none';
      setOver(true);
    },
    onDragLeave: (event: DragEvent) => {
      // This also fires when the pointer moves onto a child. Only a target outside the element, or
      // null, ends the state.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
    },
    onDrop: (event: DragEvent) => {
      if (!hasFiles(event)) return;
      event.preventDefault();
      setOver(false);
      onFiles([...event.dataTransfer.files]);
    },
  };
  return { isDraggedOver: isOver && canTake, dropHandlers };
}
