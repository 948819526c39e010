/** The tags that authors may write into texts, in square brackets. */
export const BBCODE_TAGS = [
  ...['a', 'b', 'center', 'color', 'email', 'font', 'hr', 'i', 'img', 'justify', 'left', 'li'],
  ...['ol', 'right', 's', 'size', 'sub', 'sup', 'u', 'ul', 'url', 'video', 'youtube'],
];
