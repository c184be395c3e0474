export type ModalHeaderProps = {
  title: string;
  onClose: () => void;
  closeLabel?: string;
  /** False for a screen that fills the window, where the bar itself clears the status bar. */
  modal?: boolean;
};

export function ModalHeader(_props: ModalHeaderProps) {
  return null;
}
