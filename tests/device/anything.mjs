/** Has the given members, and any other method: that one does nothing. */
export const anything = (own = {}, other = () => () => undefined) =>
  new Proxy(own, {
    get: (_, name) =>
      name in own ? own[name] : typeof name === 'string' && name !== 'then' ? other(name) : undefined,
  });
