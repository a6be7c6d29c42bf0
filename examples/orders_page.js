// Sorts the rows of edit_orders.rv when the user clicks a column heading. A second click reverses the order.
function orders_Clicked(row, name) {
    const column = /^(.+)_t$/.exec(name)?.[1];
    if (!column) return 0;
    orders.SetSort(`${column} ${orders.sortString === `${column} A` ? "D" : "A"}`);
    orders.Sort();
    return 1;
}
