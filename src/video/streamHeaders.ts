/** The request headers of a stream, without those that could smuggle in another header. */
export function sourceHeaders({
  headers = {},
  userAgent,
}: {
  headers?: Record<string, string>;
  userAgent?: string | null;
}): Record<string, string> {
  const clean: Record<string, string> = {};
  const keep = (given: string, value: unknown) => {
    const name = given.trim();
    if (name && value && typeof value === 'string' && !/[\r\n]/.test(value) && !/[\r\n:]/.test(name))
      clean[name] = value;
  };
  for (const [name, value] of Object.entries(headers)) keep(name, value);
  if (!Object.keys(clean).some((name) => name.toLowerCase() === 'user-agent')) keep('User-Agent', userAgent);
  return clean;
}
