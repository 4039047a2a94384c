import { type DragEvent, useState } from "react";

const hasDraggedFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes("Files");

/**
 * Takes files that are dropped on an element; other drags are left alone. Of two elements inside each
 * other the inner one gets the files.
 */
export function useFileDrop(onFiles: (files: readonly File[]) => unknown) {
  const [isOver, setIsOver] = useState(false);
  const accept = (event: DragEvent) => {
    const isMine = hasDraggedFiles(event) && !event.defaultPrevented;
    setIsOver(isMine);
    if (!isMine) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "copy";
  };
  return {
    isOver,
    handlers: {
      onDragEnter: accept,
      onDragOver: accept,
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setIsOver(false);
      },
      onDrop(event: DragEvent) {
        setIsOver(false);
        if (!hasDraggedFiles(event) || event.defaultPrevented) return;
        event.preventDefault();
        onFiles([...event.dataTransfer.files]);
      },
    },
  };
}
