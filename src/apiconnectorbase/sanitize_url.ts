/** An address as it was meant: what is pasted often has blanks around it. */
export const sanitize_url = (url: string): string => url.trim();
