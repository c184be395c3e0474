export type ToastHostProps = {
  /** Over media: takes the toast over from the root host and draws it in dark glass. */
  overlay?: boolean;
  /** Points further down, to clear what stands at the top. */
  offset?: number;
};

export function ToastHost(_props: ToastHostProps) {
  return null;
}
