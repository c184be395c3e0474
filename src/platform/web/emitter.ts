type Handlers = Record<string, (...args: never[]) => void>;

/** Listeners by event name. */
export class Emitter<Events extends Handlers> {
  private listeners = new Map<keyof Events, Set<(...args: never[]) => void>>();

  addListener<Name extends keyof Events>(name: Name, listener: Events[Name]): { remove(): void } {
    const set = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, set.add(listener));
    return { remove: () => void set.delete(listener) };
  }

  protected tell<Name extends keyof Events>(name: Name, ...args: Parameters<Events[Name]>): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(...args);
  }

  protected forgetListeners(): void {
    this.listeners.clear();
  }
}
