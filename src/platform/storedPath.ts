/** The names in a path below the app's folder. A path that leads out of it is refused. */
export function pathNames(path: string): string[] {
  const names = path.split('/').filter(Boolean);
  const bad = names.some((name) => name === '.' || name === '..' || /[\\\0]/.test(name));
  if (!names.length || bad) throw new Error('This path is not inside the app’s folder.');
  return names;
}
