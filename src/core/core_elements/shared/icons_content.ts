/*
 * Each line has the code of its first glyph, and the names of the glyphs that follow one another from there,
 * each with its other names.
 *
 * As one text: whatever is a key in the code of a phone's app, its engine takes in at each start, and phones
 * draw none of these.
 */
const glyphs = `
f000 glass music search envelope-o heart star star-o user film th-large th th-list check
f00d remove=close=times search-plus
f010 search-minus power-off signal gear=cog trash-o home file-o clock-o road download
f01a arrow-circle-o-down arrow-circle-o-up inbox play-circle-o rotate-right=repeat
f021 refresh list-alt lock flag headphones volume-off volume-down volume-up qrcode barcode tag tags
f02d book bookmark print camera font bold italic text-height text-width align-left align-center
f038 align-right align-justify list dedent=outdent indent video-camera photo=image=picture-o
f040 pencil map-marker adjust tint edit=pencil-square-o share-square-o check-square-o arrows
f048 step-backward fast-backward backward play pause stop forward
f050 fast-forward step-forward eject chevron-left chevron-right plus-circle minus-circle
f057 times-circle check-circle question-circle info-circle crosshairs times-circle-o check-circle-o
f05e ban
f060 arrow-left arrow-right arrow-up arrow-down mail-forward=share expand compress plus minus
f069 asterisk exclamation-circle gift leaf fire eye
f070 eye-slash warning=exclamation-triangle plane calendar random comment magnet chevron-up
f078 chevron-down retweet shopping-cart folder folder-open arrows-v arrows-h
f080 bar-chart-o=bar-chart twitter-square facebook-square camera-retro key gears=cogs comments
f087 thumbs-o-up thumbs-o-down star-half heart-o sign-out linkedin-square thumb-tack external-link
f090 sign-in trophy github-square upload lemon-o phone square-o bookmark-o phone-square twitter
f09a facebook-f=facebook github unlock credit-card feed=rss
f0a0 hdd-o bullhorn bell-o certificate hand-o-right hand-o-left hand-o-up hand-o-down
f0a8 arrow-circle-left arrow-circle-right arrow-circle-up arrow-circle-down globe wrench tasks
f0b0 filter briefcase arrows-alt
f0c0 group=users chain=link cloud flask cut=scissors copy=files-o paperclip save=floppy-o square
f0c9 navicon=reorder=bars list-ul list-ol strikethrough underline table
f0d0 magic truck pinterest pinterest-square google-plus-square google-plus money caret-down caret-up
f0d9 caret-left caret-right columns unsorted=sort sort-down=sort-desc sort-up=sort-asc
f0e0 envelope linkedin rotate-left=undo legal=gavel dashboard=tachometer comment-o comments-o
f0e7 flash=bolt sitemap umbrella paste=clipboard lightbulb-o exchange cloud-download cloud-upload
f0f0 user-md stethoscope suitcase bell coffee cutlery file-text-o building-o hospital-o ambulance
f0fa medkit fighter-jet beer h-square plus-square
f100 angle-double-left angle-double-right angle-double-up angle-double-down angle-left angle-right
f106 angle-up angle-down desktop laptop tablet mobile-phone=mobile circle-o quote-left quote-right
f110 spinner circle mail-reply=reply github-alt folder-o folder-open-o
f118 smile-o frown-o meh-o gamepad keyboard-o flag-o flag-checkered
f120 terminal code mail-reply-all=reply-all star-half-empty=star-half-full=star-half-o
f124 location-arrow crop code-fork unlink=chain-broken question info exclamation superscript
f12c subscript eraser puzzle-piece
f130 microphone microphone-slash shield calendar-o fire-extinguisher rocket maxcdn
f137 chevron-circle-left chevron-circle-right chevron-circle-up chevron-circle-down html5 css3
f13d anchor unlock-alt
f140 bullseye ellipsis-h ellipsis-v rss-square play-circle ticket minus-square minus-square-o
f148 level-up level-down check-square pencil-square external-link-square share-square compass
f150 toggle-down=caret-square-o-down toggle-up=caret-square-o-up toggle-right=caret-square-o-right
f153 euro=eur gbp dollar=usd rupee=inr cny=rmb=yen=jpy ruble=rouble=rub won=krw bitcoin=btc file
f15c file-text sort-alpha-asc sort-alpha-desc
f160 sort-amount-asc sort-amount-desc sort-numeric-asc sort-numeric-desc thumbs-up thumbs-down
f166 youtube-square youtube xing xing-square youtube-play dropbox stack-overflow instagram flickr
f170 adn bitbucket bitbucket-square tumblr tumblr-square long-arrow-down long-arrow-up
f177 long-arrow-left long-arrow-right apple windows android linux dribbble skype
f180 foursquare trello female male gittip=gratipay sun-o moon-o archive bug vk weibo renren
f18c pagelines stack-exchange arrow-circle-o-right
f190 arrow-circle-o-left toggle-left=caret-square-o-left dot-circle-o wheelchair vimeo-square
f195 turkish-lira=try plus-square-o space-shuttle slack envelope-square wordpress openid
f19c institution=bank=university mortar-board=graduation-cap yahoo
f1a0 google reddit reddit-square stumbleupon-circle stumbleupon delicious digg pied-piper-pp
f1a8 pied-piper-alt drupal joomla language fax building child
f1b0 paw spoon cube cubes behance behance-square steam steam-square recycle automobile=car cab=taxi
f1bb tree spotify deviantart soundcloud
f1c0 database file-pdf-o file-word-o file-excel-o file-powerpoint-o
f1c5 file-photo-o=file-picture-o=file-image-o file-zip-o=file-archive-o file-sound-o=file-audio-o
f1c8 file-movie-o=file-video-o file-code-o vine codepen jsfiddle
f1cd life-bouy=life-buoy=life-saver=support=life-ring circle-o-notch
f1d0 ra=resistance=rebel ge=empire git-square git y-combinator-square=yc-square=hacker-news
f1d5 tencent-weibo qq wechat=weixin send=paper-plane send-o=paper-plane-o history circle-thin header
f1dd paragraph sliders
f1e0 share-alt share-alt-square bomb soccer-ball-o=futbol-o tty binoculars plug slideshare twitch
f1e9 yelp newspaper-o wifi calculator paypal google-wallet
f1f0 cc-visa cc-mastercard cc-discover cc-amex cc-paypal cc-stripe bell-slash bell-slash-o trash
f1f9 copyright at eyedropper paint-brush birthday-cake area-chart
f200 pie-chart line-chart lastfm lastfm-square toggle-off toggle-on bicycle bus ioxhost angellist cc
f20b shekel=sheqel=ils meanpath buysellads connectdevelop
f210 dashcube forumbee leanpub sellsy shirtsinbulk simplybuilt skyatlas cart-plus cart-arrow-down
f219 diamond ship user-secret motorcycle street-view heartbeat
f221 venus mars mercury intersex=transgender transgender-alt venus-double mars-double venus-mars
f229 mars-stroke mars-stroke-v mars-stroke-h neuter genderless
f230 facebook-official pinterest-p whatsapp server user-plus user-times hotel=bed viacoin train
f239 subway medium yc=y-combinator optin-monster opencart expeditedssl
f240 battery-4=battery=battery-full battery-3=battery-three-quarters battery-2=battery-half
f243 battery-1=battery-quarter battery-0=battery-empty mouse-pointer i-cursor object-group
f248 object-ungroup sticky-note sticky-note-o cc-jcb cc-diners-club clone balance-scale
f250 hourglass-o hourglass-1=hourglass-start hourglass-2=hourglass-half hourglass-3=hourglass-end
f254 hourglass hand-grab-o=hand-rock-o hand-stop-o=hand-paper-o hand-scissors-o hand-lizard-o
f259 hand-spock-o hand-pointer-o hand-peace-o trademark registered creative-commons
f260 gg gg-circle tripadvisor odnoklassniki odnoklassniki-square get-pocket wikipedia-w safari
f268 chrome firefox opera internet-explorer tv=television contao 500px
f270 amazon calendar-plus-o calendar-minus-o calendar-times-o calendar-check-o industry map-pin
f277 map-signs map-o map commenting commenting-o houzz vimeo black-tie
f280 fonticons reddit-alien edge credit-card-alt codiepie modx fort-awesome usb product-hunt
f289 mixcloud scribd pause-circle pause-circle-o stop-circle stop-circle-o
f290 shopping-bag shopping-basket hashtag bluetooth bluetooth-b percent gitlab wpbeginner wpforms
f299 envira universal-access wheelchair-alt question-circle-o blind audio-description
f2a0 volume-control-phone braille assistive-listening-systems
f2a3 asl-interpreting=american-sign-language-interpreting deafness=hard-of-hearing=deaf glide
f2a6 glide-g signing=sign-language low-vision viadeo viadeo-square snapchat snapchat-ghost
f2ad snapchat-square pied-piper
f2b0 first-order yoast themeisle google-plus-circle=google-plus-official fa=font-awesome handshake-o
f2b6 envelope-open envelope-open-o linode address-book address-book-o vcard=address-card
f2bc vcard-o=address-card-o user-circle user-circle-o
f2c0 user-o id-badge drivers-license=id-card drivers-license-o=id-card-o quora free-code-camp
f2c6 telegram thermometer-4=thermometer=thermometer-full thermometer-3=thermometer-three-quarters
f2c9 thermometer-2=thermometer-half thermometer-1=thermometer-quarter
f2cb thermometer-0=thermometer-empty shower bathtub=s15=bath podcast
f2d0 window-maximize window-minimize window-restore times-rectangle=window-close
f2d4 times-rectangle-o=window-close-o bandcamp grav etsy imdb ravelry eercast microchip snowflake-o
f2dd superpowers wpexplorer
f2e0 meetup
`;

/** The glyphs of Font Awesome 4.7 by class name, each a character of its font. */
export const ICONS_CONTENT: Record<string, string> = {};

// Runs once, when the module is first loaded, so the record is already full when an importer reads
// it, and a lookup such as get_static_icon costs no parsing. It has to stand below both the text
// and the record, since a const cannot be read before its own line has run. The text begins and
// ends with a line break, which trim takes off; it does nothing for spaces at the start of a line
// in between. The order of the lines does not matter, as each carries its own starting code.
for (const line of glyphs.trim().split('\n')) {
  // The first word is the code, the rest are the glyphs in order. The split is on exactly one
  // space, so the spacing of the text is part of its format. A doubled space would give an empty
  // name that uses up a code and moves each later glyph of the line by one. A space before the
  // code would leave first empty, and the code itself would be taken for a name. The default is
  // there for the type checker, since split gives at least one piece for any line.
  const [first = '', ...names] = line.split(' ');
  // The position in the line is the distance from its first code, so a name put in or taken out in
  // the middle changes the glyph of all names after it on that line. In the line of f057,
  // question-circle stands at position 2 and gets f059. Where the font leaves out a code, a new
  // line has to begin: the line of f00d ends with search-plus at f00e, and the next starts at
  // f010, so f00f gets no name. Breaking a long run into two lines is fine if the second starts
  // with the right code.
  for (const [at, same] of names.entries()) {
    // The code is hexadecimal, and the sum is made on the number, so a run goes on past the digit
    // 9: barcode, at position 9 in the line of f021, gets f02a. Without the radix 16, parseInt
    // would find no digits in a code such as f000 and give NaN, which fromCharCode turns into the
    // character with code 0 instead of failing. The codes here all fit into one UTF-16 unit; one
    // above ffff would be cut to its lower 16 bits and would need String.fromCodePoint.
    const glyph = String.fromCharCode(Number.parseInt(first, 16) + at);
    // Names joined by an equals sign are one glyph and use up one code together: fa-remove,
    // fa-close and fa-times all give the character f00d, and search-plus after them gets the next
    // code. Another name for a glyph is therefore added with an equals sign, never with a space,
    // which would make it a glyph of its own. A name without the sign splits into just itself. The
    // prefix makes the key equal to the class that callers pass, such as fa-star. If a name stood
    // in the text twice, the later one would silently replace the earlier.
    for (const name of same.split('=')) ICONS_CONTENT[`fa-${name}`] = glyph;
  }
}
