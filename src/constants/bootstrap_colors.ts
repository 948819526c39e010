export const bootstrap_colors = ['black', 'primary', 'danger', 'info', 'warning', 'success'];

export const bootstrap_colors_capitalized: Record<string, string> = Object.fromEntries(
  bootstrap_colors.map((name) => [name, name.charAt(0).toUpperCase() + name.slice(1)]),
);
