/** With these the phone enciphers what it asks of the app's database, and the server reads it. */
export const database_cipher = {
  key_secret: 'the example keeps no secrets',
  iv_secret: 'nor does it hide where it starts',
  salt: 'reading list',
  iterations: 100,
};
