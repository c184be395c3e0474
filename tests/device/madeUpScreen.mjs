import { anything } from './anything.mjs';

/** With one of these a view is there for itself. */
const KEPT = ['accessible', 'focusable', 'nativeID', 'backgroundColor', 'transform'];

/** Takes the views that React makes. What it hands out counts as the device's own object, which worklets may hold. */
export function viewKeeper({ width }, life) {
  const keeper = { views: [], send: () => {}, scripts: [], onDraw: () => {} };
  const node = (members) =>
    Object.defineProperty(members, 'REANIMATED_MAGIC_KEY', { value: true, enumerable: false });
  const copy = (from, children, props) => node({ ...from, children, props: { ...from.props, ...props } });
  const laidOut = new Set();
  keeper.all = () => {
    const list = [];
    const add = (view) => {
      list.push(view);
      view.children.forEach(add);
    };
    keeper.views.forEach(add);
    return list;
  };
  const layOut = () => {
    for (const { tag, name, props, handle } of keeper.all()) {
      if (laidOut.has(tag)) continue;
      const frame = { x: 0, y: 0, width, height: 60 };
      const insets = { top: 24, right: 0, bottom: 24, left: 0 };
      if (props.onLayout) life.run(() => keeper.send(handle, 'topLayout', { layout: frame }));
      else if (name === 'RNCSafeAreaProvider')
        life.run(() => keeper.send(handle, 'topInsetsChange', { insets, frame }));
      else continue;
      laidOut.add(tag);
    }
  };
  /** A view that only holds others Android leaves out: the remote sent there gets nowhere. */
  const checkFocus = (tag) =>
    setTimeout(() => {
      const view = keeper.all().find((it) => it.tag === tag);
      if (
        view?.name === 'RCTView' &&
        !KEPT.some((prop) => view.props[prop]) &&
        view.props.collapsable !== false
      )
        life.crash(`The focus is sent to a view that Android leaves out: ${JSON.stringify(view.props)}`);
    });
  keeper.manager = anything({
    unstable_getCurrentEventPriority: () => 3,
    createNode: (tag, name, _root, props, handle) =>
      node({ tag, name, props: props ?? {}, children: [], handle }),
    cloneNodeWithNewChildren: (from, children = []) => copy(from, children),
    cloneNodeWithNewProps: (from, props) => copy(from, [...from.children], props),
    cloneNodeWithNewChildrenAndProps: (from, children, props) =>
      props ? copy(from, children, props) : copy(from, [], children),
    createChildSet: () => [],
    appendChild: (parent, child) => void parent.children.push(child),
    appendChildToSet: (set, child) => void set.push(child),
    completeRoot(_root, set) {
      life.whenRunning('draw', () => {
        keeper.views = set;
        keeper.onDraw();
        setTimeout(layOut);
      });
    },
    registerEventHandler(send) {
      keeper.send = send;
    },
    dispatchCommand(view, command, [first]) {
      if (command === 'injectJavaScript') keeper.scripts.push(first);
      if (command === 'requestTVFocus') checkFocus(view.tag);
      if (command === 'setDestinations') first.forEach(checkFocus);
    },
  });
  return keeper;
}

/**
 * Takes what the script hands to the thread that draws. Only worklets can be called over there: a plain function ends the
 * app on a device, while a browser notices nothing. Those of the libraries are theirs to look after.
 */
export function drawingThread(life) {
  const plain = new WeakSet();
  const own = {
    createSerializableString: (text) => text,
    createSerializableObject: (members) => members,
    createSerializableNonWorkletFunction() {
      const handle = {};
      plain.add(handle);
      return handle;
    },
    createSerializableWorklet({ __closure: known = {}, __initData: { code } }) {
      const calls = (name) => new RegExp(`(?<![.\\w])${name}\\(`).test(code);
      for (const [name, value] of Object.entries(known))
        if (plain.has(value) && calls(name) && !/^function \w*(react|expo)[A-Z]/.test(code))
          life.crash(`A worklet calls ${name}, which is none: ${code}`);
      return {};
    },
  };
  return anything(own, (name) => () => (name.startsWith('create') ? {} : undefined));
}
